import type { Folder } from '@shared/records';
import { Ellipsis } from 'lucide-react';
import type { DragEvent } from 'react';
import { subtreeIds } from '@/components/folderTree/treeRows';
import { FOLDER_DRAG_TYPE, GUIDE_DRAG_TYPE, hasType } from '@/lib/dragTypes';
import { libraryActions } from '@/lib/libraryActions';
import { useLibrary } from '@/stores/library';
import { FolderTree } from '../folderTree/FolderTree';
import { Menu } from '../ui/Menu';
import { dropInto } from './dropInto';
import { FoldersHeader } from './FoldersHeader';

interface SidebarFoldersProps {
  selectedId: string | null;
  onSelect: (id: string) => void;
}

export function SidebarFolders({ selectedId, onSelect }: SidebarFoldersProps) {
  const folders = useLibrary((library) => library.folders);

  const drop = (folderId: string, event: DragEvent) => {
    const dragged = event.dataTransfer.getData(FOLDER_DRAG_TYPE);
    // A folder cannot go into itself.
    if (dragged && subtreeIds(folders, dragged).has(folderId)) return;
    void dropInto(folderId, event);
  };

  return (
    <>
      <FoldersHeader onDrop={(event) => dropInto(null, event)} />
      <FolderTree
        label="Folders"
        folders={folders}
        selectedId={selectedId}
        onSelect={onSelect}
        draggableFolders
        canDrop={(event) => hasType(event, GUIDE_DRAG_TYPE) || hasType(event, FOLDER_DRAG_TYPE)}
        onDrop={drop}
        renderActions={(folder) => <FolderActions folder={folder} />}
      />
      {!folders.length && <p className="sidebar-hint">Use + to create a folder, then drag guides onto it.</p>}
    </>
  );
}

function FolderActions({ folder }: { folder: Folder }) {
  const { newFolder, renameFolder, moveFolder, toggleFolderKeepOffSites, deleteFolder } = libraryActions;
  return (
    <Menu
      label="Folder actions"
      trigger={<Ellipsis />}
      items={[
        { label: 'New subfolder', onSelect: () => newFolder(folder.id) },
        { label: 'Rename', onSelect: () => renameFolder(folder) },
        { label: 'Move to…', onSelect: () => moveFolder(folder) },
        {
          label: 'Keep off websites',
          checked: folder.keepOffSites,
          onSelect: () => toggleFolderKeepOffSites(folder),
        },
        { label: 'Delete', danger: true, onSelect: () => deleteFolder(folder) },
      ]}
    />
  );
}
