import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { frameTitle } from './frameTitle';
import { ROLE } from './roles';

const ref = (path: string): Ref => [':1.7', path];
const FRAMES: Record<string, string[]> = { Font: ['font'], Styles: ['titles', 'texts'] };
const ROWS = ['font', 'titles', 'texts'];

vi.mock('./extents', () => ({
  extentsOf: async ([, path]: Ref) => ({ x: 0, y: 40 * ROWS.indexOf(path), width: 90, height: 30 }),
}));
vi.mock('./ownName', () => ({ ownName: async ([, path]: Ref) => path }));
vi.mock('./visibleControls', () => ({
  visibleControls: async ([, frame]: Ref, { roles }: { roles: number[] }) =>
    roles.includes(ROLE.pushButton) ? FRAMES[frame]!.map(ref) : [],
}));
vi.mock('./tree', () => ({
  async *ancestorsOf([, path]: Ref) {
    yield ref(path === 'font' ? 'Font' : 'Styles');
  },
  descriptionOf: async () => '',
  hidesParts: async () => false,
  roleOf: async ([, path]: Ref) => (path in FRAMES ? ROLE.panel : ROLE.pushButton),
  toolkitOf: async () => 'Qt',
}));

it('names a button that shows a choice after its frame, but not one of several', async () => {
  expect(await Promise.all(ROWS.map((path) => frameTitle(ref(path))))).toEqual(['Font', '', '']);
});
