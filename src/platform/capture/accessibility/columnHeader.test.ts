import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { nameOfValue } from './columnHeader';
import { ROLE } from './roles';

const ref = (path: string): Ref => [':1.7', path];
const TREE = 65;
const rows = vi.hoisted(() => [
  ['Documents', '4.0 KiB', 'Folder', '12 May 2026'],
  ['1', '0.25 s', 'TCP', ''],
]);
const list = vi.hoisted(() => ({ role: 0 }));

vi.mock('../programs/bus', () => {
  const ask = async ([, path]: Ref, method: string, types: string, first: number, second: number) => {
    const cells = rows.flat();
    const answers = {
      GetRole: path === 'list' ? list.role : ROLE.tableCell,
      GetIndexInParent: cells.indexOf(path),
      GetColumnAtIndex: types && first % 4,
      GetRowAtIndex: types && first >> 2,
      GetColumnHeader: ref('/org/a11y/atspi/null'),
      GetAccessibleAt: types && ref(rows[first]?.[second] ?? ''),
      GetAttributes: {},
      GetRelationSet: [],
      Name: path,
      Parent: ref('list'),
      ToolkitName: 'Qt',
    };
    return answers[method.split('.')[1] as keyof typeof answers];
  };
  return { REGISTRY: 'registry', ask, read: ask, processOf: async () => process.pid };
});

it.each([
  ['4.0 KiB', TREE, 'Documents'],
  ['12 May 2026', TREE, 'Documents'],
  ['Folder', TREE, ''],
  ['0.25 s', TREE, ''],
  ['4.0 KiB', ROLE.table, ''],
])('names the cell “%s” in a list of role %i after its entry: “%s”', async (cell, role, name) => {
  list.role = role;
  expect(await nameOfValue(ref(cell))).toBe(name);
});
