import type { Folder } from '@shared/records';

export interface FolderNode extends Folder {
  children: FolderNode[];
}

/** The folders as a tree, sorted by title. One whose parent is gone stands at the top level. */
export function buildFolderTree(folders: readonly Folder[]): FolderNode[] {
  const nodes = new Map(folders.map((folder) => [folder.id, { ...folder, children: [] } as FolderNode]));
  const roots: FolderNode[] = [];
  for (const node of nodes.values()) {
    const parent = node.parentId === null ? undefined : nodes.get(node.parentId);
    (parent?.children ?? roots).push(node);
  }
  const byTitle = new Intl.Collator(undefined, { sensitivity: 'base' });
  for (const siblings of [roots, ...[...nodes.values()].map((node) => node.children)])
    siblings.sort((a, b) => byTitle.compare(a.title, b.title));
  return roots;
}

/** A folder's id and those of all folders below it. */
export function subtreeIds(folders: readonly Folder[], id: string): Set<string> {
  const found = new Set([id]);
  for (let size = 0; size < found.size; ) {
    size = found.size;
    for (const folder of folders) if (folder.parentId && found.has(folder.parentId)) found.add(folder.id);
  }
  return found;
}
