import { Cloud, FileUp, FolderInput, type LucideIcon, Replace, Share, Tag, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { tooltip } from '@/components/ui/tooltip';
import type { BatchGuide } from '@/export/batch/runBatch';
import { plural } from '@/lib/format';
import { lazyNamed } from '@/lib/lazyNamed';
import { libraryActions } from '@/lib/libraryActions';
import { shareGuides } from '@/lib/shareGuides';
import { useLibrary } from '@/stores/library';
import { keepInCloud } from './keepInCloud';
import { replaceInLibrary } from './replaceInLibrary';

const BatchExportDialog = lazyNamed(() => import('@/export/batch/BatchExportDialog'), 'BatchExportDialog');

/** What can be done with the ticked guides. Its place is kept, so that ticking moves no row. */
export function SelectionBar({ onTags }: { onTags: (guideIds: string[]) => void }) {
  const { guides, selected, setSelected } = useLibrary();
  /** Fixed when the dialog opens: the list may change while a batch runs. */
  const [exported, setExported] = useState<BatchGuide[] | null>(null);
  const ticked = () => guides.filter(({ id }) => selected.includes(id));
  return (
    <div className="selection">
      {selected.length > 0 && (
        <div role="toolbar" aria-label="Selected guides" className="selection-bar">
          <span className="selection-count">{plural(selected.length, 'guide')} selected</span>
          <Action
            Icon={FolderInput}
            label="Move to folder"
            onClick={() => libraryActions.moveGuides(selected)}
          />
          <Action Icon={Tag} label="Tags" onClick={() => onTags(selected)} />
          <Action
            Icon={Replace}
            label="Replace text"
            tip="Find and replace text in the selected guides"
            onClick={replaceInLibrary}
          />
          <Action
            Icon={Cloud}
            label="Keep in Dovra Cloud"
            tip="Keep these guides in Dovra Cloud so you can edit them from another computer"
            onClick={() => keepInCloud(selected)}
          />
          <Action
            Icon={FileUp}
            label="Share as file"
            tip="Save as .dovra files to send to someone"
            onClick={() => shareGuides(selected)}
          />
          <Action Icon={Share} label="Export" onClick={() => setExported(ticked())} />
          <Action
            Icon={Trash2}
            label="Delete"
            className="selection-delete"
            onClick={() => libraryActions.deleteGuides(ticked())}
          />
          <Button variant="ghost" className="selection-end" onClick={() => setSelected([])}>
            Deselect
          </Button>
        </div>
      )}

      {exported && <BatchExportDialog guides={exported} onClose={() => setExported(null)} />}
    </div>
  );
}

interface ActionProps {
  Icon: LucideIcon;
  /** Shown where there is room, and else told by the tooltip. */
  label: string;
  tip?: string;
  className?: string;
  onClick: () => void;
}

function Action({ Icon, label, tip, ...rest }: ActionProps) {
  return (
    <Button variant="ghost" aria-label={label} data-tooltip={label} {...(tip && tooltip(tip))} {...rest}>
      <Icon aria-hidden="true" />
      <span>{label}</span>
    </Button>
  );
}
