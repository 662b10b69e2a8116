import type { Annotation } from '@shared/annotations';
import { newId } from '@shared/annotations/drawShape';
import { usableOutline } from '@shared/capture/markers';
import type { ImageRect, Size } from '@shared/geometry';
import type { Step } from '@shared/records';
import { growRect } from '@shared/rects';
import { Focus, MousePointerBan, ShieldCheck, SquareMousePointer, Trash2 } from 'lucide-react';
import { confirm } from '@/components/dialogs';
import { plural } from '@/lib/format';
import { hideSensitiveInfo } from '../actions/hideText';
import { addAndSelect, addMarks } from '../actions/marks';
import { annotate, useAnnotate } from '../store';
import { ActionButton, Note, Section } from './controls';
import { FindAndHide } from './FindAndHide';
import { ImageTools } from './ImageTools';

const SHORTCUTS = [
  'Tool keys are shown on the toolbar',
  'Shift: straight lines, squares, keep proportions',
  'Alt + drag: duplicate · Ctrl + drag: no snapping',
  'Space + drag: pan · Ctrl + wheel: zoom',
  'Page Up / Page Down: previous / next step',
];

const marksClick = ({ kind }: Annotation) => kind === 'click-marker' || kind === 'cursor';

function outline(control: ImageRect): void {
  const { radius, style } = annotate().defaults;
  addAndSelect([
    { kind: 'rect', id: newId(), ...growRect(control, 4), radius, style: { ...style, fill: 'none' } },
  ]);
}

function spotlight(control: ImageRect): void {
  addMarks([
    {
      kind: 'spotlight',
      id: newId(),
      ...growRect(control, 10),
      radius: 12,
      dim: annotate().defaults.spotlightDim,
    },
  ]);
}

function removeClickMarks(): void {
  annotate().change(annotate().annotations.filter((mark) => !marksClick(mark)));
}

async function clearAll(): Promise<void> {
  const message = `Remove all ${plural(annotate().annotations.length, 'annotation')} from this screenshot? You can undo this.`;
  if (await confirm({ title: 'Clear annotations', message, confirmText: 'Clear', danger: true }))
    annotate().change([]);
}

/** What can be done to the screenshot as a whole. */
export function QuickActions({ step, image }: { step: Step; image: Size }) {
  const hasMarks = useAnnotate(({ annotations }) => annotations.length > 0);
  const hasClickMarks = useAnnotate(({ annotations }) => annotations.some(marksClick));
  const scanning = useAnnotate((state) => state.scanning);
  const control = usableOutline(step.capture?.element?.bounds ?? null, image);
  return (
    <>
      <ImageTools step={step} />
      <Section title="Quick actions">
        <div>
          {control && (
            <>
              <ActionButton icon={<SquareMousePointer />} onClick={() => outline(control)}>
                Outline the clicked control
              </ActionButton>
              <ActionButton icon={<Focus />} onClick={() => spotlight(control)}>
                Spotlight the clicked control
              </ActionButton>
            </>
          )}
          <ActionButton icon={<ShieldCheck />} disabled={scanning} onClick={() => hideSensitiveInfo(step)}>
            {scanning ? 'Scanning…' : 'Find and hide sensitive info'}
          </ActionButton>
          {hasClickMarks && (
            <ActionButton icon={<MousePointerBan />} onClick={removeClickMarks}>
              Remove click marker and cursor
            </ActionButton>
          )}
          {hasMarks && (
            <ActionButton icon={<Trash2 />} danger onClick={clearAll}>
              Clear all annotations
            </ActionButton>
          )}
        </div>
      </Section>
      <Section title="Hide text">
        <FindAndHide step={step} />
      </Section>
      <Section title="Shortcuts">
        {SHORTCUTS.map((line) => (
          <Note key={line}>{line}</Note>
        ))}
      </Section>
    </>
  );
}
