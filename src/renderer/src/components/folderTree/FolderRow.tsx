import type { Folder } from '@shared/records';
import { EyeOff, FolderClosed, FolderOpen } from 'lucide-react';
import type { DragEvent, KeyboardEvent, ReactNode } from 'react';
import { FOLDER_DRAG_TYPE } from '@/lib/dragTypes';
import { useDropTarget } from '@/lib/useDropTarget';
import { TreeToggle } from '../ui/TreeToggle';

interface FolderRowProps {
  folder: Folder;
  depth: number;
  selected: boolean;
  /** Undefined for a folder without folders to show. */
  expanded: boolean | undefined;
  entry: boolean;
  onToggle: () => void;
  onSelect: (id: string) => void;
  draggableFolders?: boolean;
  canDrop?: (event: DragEvent) => boolean;
  onDrop?: (folderId: string, event: DragEvent) => void;
  renderActions?: (folder: Folder) => ReactNode;
}

const INDENT = 14;

function focusOn(row: Element | null | undefined | false): void {
  if (row instanceof HTMLElement) row.focus();
}

export function FolderRow({
  folder,
  depth,
  selected,
  expanded,
  entry,
  onToggle,
  onSelect,
  draggableFolders,
  canDrop,
  onDrop,
  renderActions,
}: FolderRowProps) {
  const target = useDropTarget(canDrop ?? (() => true), onDrop && ((event) => onDrop(folder.id, event)));
  const Icon = selected ? FolderOpen : FolderClosed;

  const onKeyDown = (event: KeyboardEvent) => {
    const { key, target, currentTarget: row } = event;
    if (target !== row) return;
    if (key === 'Enter' || key === ' ') onSelect(folder.id);
    else if (key === (expanded ? 'ArrowLeft' : 'ArrowRight') && expanded !== undefined) onToggle();
    else if (key === 'ArrowLeft') focusOn(row.closest('[role="group"]')?.previousElementSibling);
    else if (key === 'ArrowRight') focusOn(expanded && row.nextElementSibling?.firstElementChild);
    else return;
    event.preventDefault();
  };

  return (
    <div
      role="treeitem"
      aria-label={folder.title}
      aria-selected={selected}
      aria-expanded={expanded}
      aria-level={depth + 1}
      tabIndex={entry ? 0 : -1}
      className="folder-row"
      style={{ paddingLeft: depth * INDENT + 4 }}
      draggable={draggableFolders}
      onDragStart={(event) => {
        event.dataTransfer.setData(FOLDER_DRAG_TYPE, folder.id);
        event.dataTransfer.effectAllowed = 'move';
      }}
      onClick={() => onSelect(folder.id)}
      onKeyDown={onKeyDown}
      {...target}
    >
      <TreeToggle content="folder" expanded={expanded} onToggle={onToggle} />
      <Icon aria-hidden="true" className="folder-icon" />
      <span className="folder-title">{folder.title}</span>
      {folder.keepOffSites && (
        <EyeOff role="img" aria-label="Kept off websites" data-tooltip="Kept off websites" size={14} />
      )}
      {renderActions && <span className="folder-actions">{renderActions(folder)}</span>}
    </div>
  );
}
