import { beforeEach, expect, test, vi } from 'vitest';
import { FOLDER_DRAG_TYPE, GUIDE_DRAG_TYPE } from '@/lib/dragTypes';
import { dropInto } from './dropInto';

const moved: unknown[] = [];
vi.stubGlobal('api', {
  guides: { move: async (...args: unknown[]) => moved.push(['guides', ...args]) },
  folders: { move: async (...args: unknown[]) => moved.push(['folder', ...args]) },
});
beforeEach(() => {
  moved.length = 0;
});

const drop = (type: string, data: string) => ({
  dataTransfer: { types: [type], getData: (asked: string) => (asked === type ? data : '') },
});

test.each([
  ['guides', drop(GUIDE_DRAG_TYPE, '["a","b"]'), 'f', [['guides', ['a', 'b'], 'f']]],
  ['guides to the top level', drop(GUIDE_DRAG_TYPE, '["a"]'), null, [['guides', ['a'], null]]],
  ['unreadable guides', drop(GUIDE_DRAG_TYPE, '{"a":'), 'f', []],
  ['a folder', drop(FOLDER_DRAG_TYPE, 'g'), 'f', [['folder', 'g', 'f']]],
  ['a folder to the top level', drop(FOLDER_DRAG_TYPE, 'g'), null, [['folder', 'g', null]]],
  ['a folder on itself', drop(FOLDER_DRAG_TYPE, 'f'), 'f', []],
  ['a file', drop('Files', ''), 'f', []],
])('dropping %s', async (_, event, folderId, expected) => {
  await dropInto(folderId, event);
  expect(moved).toEqual(expected);
});
