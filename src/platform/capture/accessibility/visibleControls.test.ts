import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { ROLE } from './roles';
import { visibleControls } from './visibleControls';

const ref = (path: string): Ref => [':1.7', path];
/** Role, top and height of each part, and what stands in it. */
const PARTS: Record<string, [number, number, number, string[]?]> = {
  window: [ROLE.panel, 0, 100, ['tools', 'status']],
  tools: [ROLE.scrollPane, 0, 60, ['tool', 'scrolledAway']],
  tool: [ROLE.pushButton, 20, 20],
  scrolledAway: [ROLE.pushButton, 70, 20],
  status: [ROLE.pushButton, 70, 20],
};

vi.mock('./extents', () => ({
  extentsOf: async ([, path]: Ref) => ({ x: 0, y: PARTS[path]![1], width: 90, height: PARTS[path]![2] }),
}));
vi.mock('./shownChildren', () => ({
  shownChildren: async ([, path]: Ref) => (PARTS[path]![3] ?? []).map(ref),
}));
vi.mock('./tree', () => ({
  isBrowser: async () => false,
  isGtk4: async () => false,
  toolkitOf: async () => 'gtk',
  roleOf: async ([, path]: Ref) => PARTS[path]![0],
  statesOf: async () => [-1, -1],
}));

it('leaves out what is scrolled away from a point', async () => {
  const seen = async (y: number) => {
    const found = await visibleControls(ref('window'), { roles: [ROLE.pushButton], seenAt: { x: 9, y } });
    return found.map(([, path]) => path);
  };
  expect(await seen(25)).toEqual(['tool', 'scrolledAway', 'status']);
  expect(await seen(75)).toEqual(['status']);
});
