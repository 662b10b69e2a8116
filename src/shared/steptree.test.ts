import { describe, expect, it } from 'vitest';
import {
  childrenOf,
  exportableSteps,
  flatten,
  flattenSteps,
  indentSteps,
  moveSteps,
  outdentSteps,
  type Placement,
  placementsFrom,
  selectionRoots,
  shiftSteps,
  type TreeItem,
} from './steptree';
import { outlineOf, treeOf } from './testTree';

function show(placements: Placement[] | null): string | null {
  if (!placements) return null;
  expect(placements.map((place) => place.orderIndex)).toEqual(placements.map((_, index) => index));
  return outlineOf(placements);
}

describe('reading the tree', () => {
  it('numbers content blocks and what follows them', () => {
    const blocks = new Set(['B', 'F']);
    const steps = treeOf('A B(C(D) E F(G)) H').map((item) => ({
      ...item,
      settings: { contentBlock: blocks.has(item.id) },
    }));
    expect(flattenSteps(steps).map(({ id, depth, number }) => `${id}${depth}:${number}`)).toEqual([
      'A0:1',
      'B0:',
      'C1:1',
      'D2:1.1',
      'E1:2',
      'F1:',
      'G2:1',
      'H0:2',
    ]);
  });

  it('keeps input order between equal order indexes and lifts steps without a parent to the top', () => {
    const items = [
      { id: 'B', parentId: null, orderIndex: 1 },
      { id: 'A', parentId: null, orderIndex: 1 },
      { id: 'C', parentId: 'gone', orderIndex: 0 },
    ];
    expect(flatten(items).map(({ id, number }) => id + number)).toEqual(['C1', 'B2', 'A3']);
    expect(placementsFrom(childrenOf([]))).toEqual([]);
  });

  it('still shows every step when stored parents form a circle', () => {
    const items = [
      { id: 'A', parentId: 'C', orderIndex: 0 },
      { id: 'B', parentId: 'A', orderIndex: 1 },
      { id: 'C', parentId: 'B', orderIndex: 2 },
      { id: 'D', parentId: 'D', orderIndex: 3 },
    ];
    expect(show(placementsFrom(childrenOf(items)))).toBe('C(A(B)) D');
    expect(selectionRoots(items, ['B', 'C'])).toEqual(['C']);
  });

  it('exports neither skipped steps nor what is under them', () => {
    const skipped = new Set(['A', 'E']);
    const trashed = new Set(['E', 'G']);
    const steps = treeOf('A(B(C)) D E(F) G').map((item) => ({
      ...item,
      skipped: skipped.has(item.id),
      deletedAt: trashed.has(item.id) ? '2026-01-01T00:00:00.000Z' : null,
    }));
    expect(exportableSteps(steps).map((step) => step.id)).toEqual(['D', 'F']);
  });
});

describe('moving', () => {
  it.each([
    ['A B(C) D', 'DB', { kind: 'before', id: 'A' }, 'B(C) D A'],
    ['A B(C) D', 'CB', { kind: 'after', id: 'D' }, 'A D B(C)'],
    ['A B(C) D', 'DA', { kind: 'inside', id: 'B' }, 'B(C A D)'],
    ['A B(C) D', 'A', { kind: 'inside', id: 'C' }, 'B(C(A)) D'],
    ['A B(C D) E', 'AC', { kind: 'end' }, 'B(D) E A C'],
    ['A B', 'x', { kind: 'after', id: 'B' }, 'A B'],
  ] as const)('%s: %s to %o gives %s', (before, ids, target, after) => {
    expect(show(moveSteps(treeOf(before), ids, target))).toBe(after);
  });

  it('refuses a target inside the moved steps and one that does not exist', () => {
    const items = treeOf('A(B(C)) D');
    const inside = 'Steps cannot be moved into themselves';
    expect(() => moveSteps(items, ['A'], { kind: 'inside', id: 'C' })).toThrow(inside);
    expect(() => moveSteps(items, ['A', 'D'], { kind: 'after', id: 'D' })).toThrow(inside);
    expect(() => moveSteps(items, ['A'], { kind: 'before', id: 'x' })).toThrow('Step not found: x');
  });

  const up = (items: TreeItem[], ids: string) => shiftSteps(items, ids, -1);
  const down = (items: TreeItem[], ids: string) => shiftSteps(items, ids, 1);

  it.each([
    [up, 'A B C D E', 'BD', 'B D A C E'],
    [down, 'A B C D E', 'BD', 'A C E B D'],
    [up, 'A B C', 'AB', null],
    [down, 'A B(C) D', 'CD', null],
    [down, 'A B C', 'C', null],
    [indentSteps, 'A(B) C D E', 'CE', 'A(B C E) D'],
    [indentSteps, 'A B', 'AB', null],
    [indentSteps, 'A B(C D)', 'C', null],
    [outdentSteps, 'P(A B(E) C D) Q', 'BC', 'P(A D) B(E) C Q'],
    [outdentSteps, 'A B', 'B', null],
    [outdentSteps, 'A(B) C(D)', 'BD', null],
    [outdentSteps, 'A(B)', '', null],
  ] as const)('%o of %s, selected %s, gives %s', (change, before, ids, after) => {
    expect(show(change(treeOf(before), ids))).toBe(after);
  });
});
