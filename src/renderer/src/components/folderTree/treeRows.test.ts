import type { Folder } from '@shared/records';
import { expect, test } from 'vitest';
import { buildFolderTree, type FolderNode, subtreeIds } from './treeRows';

const folder = (id: string, parentId: string | null = null, title = id): Folder => ({
  id,
  title,
  parentId,
  keepOffSites: false,
  createdAt: '',
  updatedAt: '',
});
const outline = (nodes: FolderNode[]): string =>
  nodes.map(({ title, children }) => (children.length ? `${title}(${outline(children)})` : title)).join(' ');

test('folders nest whatever their order, sorted by their letters alone', () => {
  const folders = [
    folder('c', 'b'),
    folder('x', null, 'Éclair'),
    folder('b', null, 'beta'),
    folder('a', null, 'Alpha'),
    folder('lost', 'deleted', 'Lost'),
  ];
  expect(outline(buildFolderTree(folders))).toBe('Alpha beta(c) Éclair Lost');
});

test('a subtree holds every folder below, also with grandchildren listed first or parents in a loop', () => {
  const folders = [folder('c', 'b'), folder('b', 'a'), folder('a'), folder('other')];
  expect([...subtreeIds(folders, 'a')].sort()).toEqual(['a', 'b', 'c']);
  expect([...subtreeIds(folders, 'other')]).toEqual(['other']);
  expect([...subtreeIds([folder('p', 'q'), folder('q', 'p')], 'p')].sort()).toEqual(['p', 'q']);
});
