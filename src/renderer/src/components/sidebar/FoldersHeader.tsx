import { Plus } from 'lucide-react';
import type { DragEvent } from 'react';
import { FOLDER_DRAG_TYPE, hasType } from '@/lib/dragTypes';
import { libraryActions } from '@/lib/libraryActions';
import { useDropTarget } from '@/lib/useDropTarget';
import { IconButton } from '../ui/IconButton';

const carriesFolder = (event: DragEvent) => hasType(event, FOLDER_DRAG_TYPE);

/** A folder dropped on the heading goes to the top level. */
export function FoldersHeader({ onDrop }: { onDrop: (event: DragEvent) => void }) {
  const target = useDropTarget(carriesFolder, onDrop);
  return (
    <div className="sidebar-heading" {...target}>
      <h2>Folders</h2>
      <IconButton label="New folder" onClick={() => libraryActions.newFolder(null)}>
        <Plus />
      </IconButton>
    </div>
  );
}
