import type { Folder } from '@shared/records';
import { type DragEvent, type ReactNode, useMemo, useState } from 'react';
import { moveFocus } from '@/lib/moveFocus';
import { FolderRow } from './FolderRow';
import { buildFolderTree, type FolderNode, subtreeIds } from './treeRows';
import './folderTree.css';

interface FolderTreeProps {
  label: string;
  folders: readonly Folder[];
  selectedId: string | null;
  onSelect: (id: string) => void;
  /** Not shown, nor anything below it. */
  excludeId?: string;
  expandAll?: boolean;
  draggableFolders?: boolean;
  /** Whether what is dragged over a row may be dropped there; anything may without it. */
  canDrop?: (event: DragEvent) => boolean;
  onDrop?: (folderId: string, event: DragEvent) => void;
  /** Stands at the end of a row while the pointer is over it. */
  renderActions?: (folder: Folder) => ReactNode;
}

export function FolderTree({
  label,
  folders,
  selectedId,
  excludeId,
  expandAll,
  ...rowProps
}: FolderTreeProps) {
  const tree = useMemo(() => buildFolderTree(folders), [folders]);
  const hidden = useMemo(
    () => (excludeId ? subtreeIds(folders, excludeId) : new Set<string>()),
    [folders, excludeId],
  );
  // Folders that appear later are not in it, and so show expanded.
  const [collapsed, setCollapsed] = useState(
    () => new Set(expandAll ? [] : folders.map((folder) => folder.id)),
  );
  const toggle = (id: string) => {
    const next = new Set(collapsed);
    if (!next.delete(id)) next.add(id);
    setCollapsed(next);
  };

  const shown = (nodes: readonly FolderNode[]) => nodes.filter(({ id }) => !hidden.has(id));
  const rows = (nodes: readonly FolderNode[], depth: number) =>
    nodes.map((node, place) => {
      const children = shown(node.children);
      const expanded = children.length ? !collapsed.has(node.id) : undefined;
      return [
        <FolderRow
          key={node.id}
          folder={node}
          depth={depth}
          selected={node.id === selectedId}
          expanded={expanded}
          // The way into the tree by Tab; arrow keys lead on from there.
          entry={depth === 0 && place === 0}
          onToggle={() => toggle(node.id)}
          {...rowProps}
        />,
        expanded && (
          // biome-ignore lint/a11y/useSemanticElements: a group of tree items, not of form fields
          <div key={`${node.id}-children`} role="group">
            {rows(children, depth + 1)}
          </div>
        ),
      ];
    });

  const roots = shown(tree);
  if (!roots.length) return null;
  return (
    <div
      role="tree"
      aria-label={label}
      onKeyDown={(event) => moveFocus(event, event.currentTarget, '[role="treeitem"]')}
    >
      {rows(roots, 0)}
    </div>
  );
}
