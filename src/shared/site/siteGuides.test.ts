import { expect, test } from 'vitest';
import { testGuide } from '../export/testGuide';
import type { Folder, GuideSummary } from '../records';
import { siteGuides } from './siteGuides';
import type { SiteScope } from './siteScope';

const folder = (id: string, parentId: string | null, keepOffSites = false) =>
  ({ id, title: id, parentId, keepOffSites }) as Folder;
const guide = (id: string, folderId: string | null) => testGuide({ id, folderId }) as GuideSummary;

const folders = [
  folder('A', null),
  folder('B', 'A'),
  folder('Off', null, true),
  folder('C', 'Off'),
  folder('D', 'gone'),
];
const guides = [guide('b', 'B'), guide('top', null), guide('a', 'A'), guide('c', 'C'), guide('d', 'D')];

test.each<[SiteScope, string[], string[]]>([
  [{ kind: 'library' }, ['A/B/b', 'top', 'A/a', 'D/d'], ['Off/C/c']],
  [{ kind: 'folder', folderId: 'A' }, ['B/b', 'a'], []],
  [{ kind: 'folder', folderId: 'C' }, [], ['c']],
  [{ kind: 'folder', folderId: 'deleted' }, [], []],
  [{ kind: 'guides', ids: ['c', 'a', 'deleted', 'b', 'a'] }, ['A/B/b', 'A/a'], ['Off/C/c']],
])('the guides of %j', (scope, included, keptOff) => {
  const paths = Object.values(siteGuides(scope, guides, folders)).map((list) =>
    list.map(({ guide, folderPath }) => [...folderPath, guide.id].join('/')),
  );
  expect(paths).toEqual([included, keptOff]);
});

test('folders that form a loop end the walk', () => {
  const { included } = siteGuides(
    { kind: 'library' },
    [guide('x', 'X')],
    [folder('X', 'Y'), folder('Y', 'X')],
  );
  expect(included[0]?.folderPath).toHaveLength(50);
});
