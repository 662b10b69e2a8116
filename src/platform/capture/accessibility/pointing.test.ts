import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { deepestAt, isBeside, paddedAt, pathTo } from './pointing';
import { ROLE } from './roles';

const ref = (path: string): Ref => [':1.7', path];
const heading = ref('heading');
const NOTHING = '/org/a11y/atspi/null';
/** The part of a window that another program shows. */
const plug: Ref = [':1.9', 'plug'];
const HITS: Record<string, string> = { socket: NOTHING, folder: 'files', files: NOTHING };
const COLUMN_HEADER = 57;
const LIST_ITEM = 32;
const ROLES: Record<string, number> = {
  row: ROLE.tableCell,
  corner: ROLE.pushButton,
  title: COLUMN_HEADER,
  socket: ROLE.filler,
  place: LIST_ITEM,
  files: ROLE.table,
};

vi.mock('../programs/bus', async (original) => ({
  ...(await original<typeof import('./bus')>()),
  ask: async ([, path]: Ref, _method: string, _types: string, index: number) =>
    path === 'socket' ? plug : ref(['corner', 'title'][index]!),
}));

vi.mock('./extents', () => ({
  extentsOf: async ([, path]: Ref) => ({ x: 0, y: 50, width: 90, height: path === 'place' ? 56 : 24 }),
  childAt: async ([, path]: Ref) => ref(HITS[path] ?? 'row'),
  isShown: async () => true,
}));

vi.mock('./visibleControls', () => ({
  visibleControls: async (_: Ref, { roles }: { roles?: number[] }) => (roles ? [heading] : []),
}));

vi.mock('./tree', async (original) => ({
  ...(await original<typeof import('./tree')>()),
  childCountOf: async ([, path]: Ref) => (path === 'socket' ? 1 : 2),
  nameOf: async ([, path]: Ref) => (path === 'place' ? 'Network' : 'GtkTreeView'),
  isLibreOffice: async () => false,
  parentOf: async () => [':1.7', 'table'],
  roleOf: async ([, path]: Ref) => ROLES[path] ?? ROLE.pushButton,
  toolkitOf: async ([, path]: Ref) => (path === 'files' ? 'gtk' : 'Qt'),
}));

const frame = { ref: heading, placement: { scale: 1, x: 0, y: 0 } };

it('finds the heading of a GTK 4 table on its padding, but not on the row below', async () => {
  expect(await paddedAt(frame, { x: 20, y: 77 })).toBe(heading);
  expect(await paddedAt(frame, { x: 20, y: 81 })).toBeNull();
});

it('finds the heading of a Qt table, not the row that is scrolled behind it', async () => {
  expect(await deepestAt(frame, { x: 20, y: 60 })).toEqual(ref('title'));
  expect(await deepestAt(frame, { x: 20, y: 81 })).toEqual(ref('row'));
});

it('finds the heading of a GTK 3 table, of which its hit test knows nothing', async () => {
  const folder = { ...frame, ref: ref('folder') };
  expect(await deepestAt(folder, { x: 20, y: 60 })).toEqual(ref('title'));
  expect(await deepestAt(folder, { x: 20, y: 81 })).toEqual(ref('files'));
});

it('takes the title of a section of places for none of them', async () => {
  const points = [60, 90].map((y) => isBeside(ref('place'), frame, { x: 20, y }));
  expect(await Promise.all(points)).toEqual([true, false]);
});

it('goes on in the program that shows a part of the window', async () => {
  expect(await pathTo(ref('socket'), { x: 20, y: 81 })).toEqual([plug, ref('row')]);
});
