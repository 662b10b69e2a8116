import { expect, test } from 'vitest';
import { keptOffSites } from './keptOffSites';

const folder = (id: string, parentId: string | null, keepOffSites = false) => ({
  id,
  parentId,
  keepOffSites,
});
const folders = [
  folder('private', null, true),
  folder('hr', 'private'),
  folder('pay', 'hr'),
  folder('sales', null),
  folder('lost', 'gone'),
  folder('loop-a', 'loop-b'),
  folder('loop-b', 'loop-a'),
];

test.each([
  ['marked itself', 'sales', true, true],
  ['in a folder two below a marked one', 'pay', false, true],
  ['in an ordinary folder', 'sales', false, false],
  ['at the top level', null, false, false],
  ['below a folder that is gone', 'lost', false, false],
  ['in a loop of folders', 'loop-a', false, false],
])('a guide %s', (_, folderId, keepOffSites, kept) => {
  expect(keptOffSites({ folderId, settings: { keepOffSites } }, folders)).toBe(kept);
});
