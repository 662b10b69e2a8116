import { FileUp, FolderInput, Tag, Trash2 } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { tooltip } from '@/components/ui/tooltip';
import { plural } from '@/lib/format';
import { libraryActions } from '@/lib/libraryActions';
import { shareGuides } from '@/lib/shareGuides';
import { useLibrary } from '@/stores/library';

/** What can be done with the ticked guides. Its place is kept, so that ticking moves no row. */
export function SelectionBar({ onTags }: { onTags: (guideIds: string[]) => void }) {
  const { guides, selected, setSelected } = useLibrary();
  const ticked = () => guides.filter(({ id }) => selected.includes(id));
  return (
    <div className="selection">
      {selected.length > 0 && (
        <div role="toolbar" aria-label="Selected guides" className="selection-bar">
          <span className="selection-count">{plural(selected.length, 'guide')} selected</span>
          <Button variant="ghost" onClick={() => libraryActions.moveGuides(selected)}>
            <FolderInput />
            Move to folder
          </Button>
          <Button variant="ghost" onClick={() => onTags(selected)}>
            <Tag />
            Tags
          </Button>
          <Button
            variant="ghost"
            {...tooltip('Save as .dovra files to send to someone or keep')}
            onClick={() => shareGuides(selected)}
          >
            <FileUp />
            Share as file
          </Button>
          <Button
            variant="ghost"
            className="selection-delete"
            onClick={() => libraryActions.deleteGuides(ticked())}
          >
            <Trash2 />
            Delete
          </Button>
          <Button variant="ghost" className="selection-end" onClick={() => setSelected([])}>
            Deselect
          </Button>
        </div>
      )}
    </div>
  );
}
