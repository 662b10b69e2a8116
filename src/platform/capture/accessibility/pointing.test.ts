import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { paddedAt } from './pointing';
import { ROLE } from './roles';

const heading: Ref = [':1.7', 'heading'];

vi.mock('./extents', () => ({ extentsOf: async () => ({ x: 0, y: 50, width: 90, height: 24 }) }));

vi.mock('./visibleControls', () => ({
  visibleControls: async (_: Ref, { roles }: { roles?: number[] }) => (roles ? [heading] : []),
}));

vi.mock('./tree', async (original) => ({
  ...(await original<typeof import('./tree')>()),
  nameOf: async () => 'GtkTreeView',
  parentOf: async () => [':1.7', 'table'],
  roleOf: async () => ROLE.pushButton,
}));

it('finds the heading of a GTK 4 table on its padding, but not on the row below', async () => {
  const frame = { ref: heading, placement: { scale: 1, x: 0, y: 0 } };
  expect(await paddedAt(frame, { x: 20, y: 77 })).toBe(heading);
  expect(await paddedAt(frame, { x: 20, y: 81 })).toBeNull();
});
