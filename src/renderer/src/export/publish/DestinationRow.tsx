import type { DestinationOption, PublishTarget } from '@shared/publish';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { useSettings } from '@/stores/settings';
import { Note } from '../options/rows';
import { DestinationPicker } from './DestinationPicker';
import { defaultParentLabel, ninjaFolderLabel } from './labels';

const HEADINGS: Record<PublishTarget, string> = {
  ninjaone: 'Knowledge base',
  notion: 'Parent page',
  confluence: 'Space or parent page',
  wordpress: 'Parent page',
};

interface DestinationRowProps {
  target: PublishTarget;
  parent: DestinationOption | null;
  onChange: (parent: DestinationOption) => void;
}

/** Where a new page goes. */
export function DestinationRow({ target, parent, onChange }: DestinationRowProps) {
  const settings = useSettings(({ settings }) => settings.publish);
  const [picking, setPicking] = useState(false);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps a key from the dialog around it
    <div
      className="pick-panel"
      // A click beside its controls would give the focus to the dialog, and with it the keys.
      tabIndex={-1}
      onKeyDown={(event) => {
        if (!picking || event.key !== 'Escape') return;
        event.stopPropagation();
        setPicking(false);
        event.currentTarget.querySelector('button')?.focus();
      }}
    >
      <div className="pick-bar">
        <div>
          <h4>
            {HEADINGS[target]}
            {target === 'wordpress' && settings.wordpress.type === 'post' && ' (pages only)'}
          </h4>
          <p>{parent?.title ?? defaultParentLabel(target, settings)}</p>
          {parent?.detail && <Note>{parent.detail}</Note>}
        </div>
        <Button onClick={() => setPicking(!picking)}>{picking ? 'Done' : 'Change…'}</Button>
      </div>
      {picking && (
        <DestinationPicker
          target={target}
          onPick={(option) => {
            onChange(option);
            setPicking(false);
          }}
        />
      )}
      {target === 'ninjaone' && <Note>Folder: {ninjaFolderLabel(settings.ninjaone)}</Note>}
    </div>
  );
}
