import {
  childrenOf,
  type MoveTarget,
  moveSteps,
  type Placement,
  placementsFrom,
  subtree,
} from '@shared/steptree';
import { outlineOf } from '@shared/testTree';
import { expect, test } from 'vitest';
import { applyOrder } from './applyOrder';

type Tree = Placement[];

/** Every tree of so many steps. */
function trees(count: number): Tree[] {
  if (count === 0) return [[]];
  return trees(count - 1).flatMap((tree) => {
    const parents = [tree.at(-1)?.id ?? null];
    while (parents[0]) parents.unshift(tree.find(({ id }) => id === parents[0])!.parentId);
    return parents.map((parentId) => [...tree, { id: 'ABCDE'[count - 1]!, parentId, orderIndex: count - 1 }]);
  });
}

/** What every move of every selection makes of a tree. */
function movesOf(tree: Tree): Tree[] {
  const targets = tree.flatMap(({ id }) =>
    (['before', 'after', 'inside'] as const).map((kind): MoveTarget => ({ kind, id })),
  );
  const selections = Array.from({ length: 2 ** tree.length }, (_, bits) =>
    tree.filter((_, place) => bits & (1 << place)).map(({ id }) => id),
  );
  return selections.flatMap((selection) => {
    const moving = new Set(selection.flatMap((id) => [...subtree(tree, id)]));
    const free = targets.filter((target) => target.kind === 'end' || !moving.has(target.id));
    return free.map((target) => moveSteps(tree, selection, target));
  });
}

test('whatever was moved goes back, and there again', () => {
  const wrong = new Set<string>();
  const travel = (from: Tree, to: Tree) => {
    const [start, end] = [childrenOf(from), childrenOf(to)];
    const there = outlineOf(placementsFrom(applyOrder(start, end, start)));
    if (there !== outlineOf(to)) wrong.add(`${outlineOf(from)} → ${outlineOf(to)}, not ${there}`);
  };
  for (const tree of trees(5)) {
    for (const moved of movesOf(tree)) {
      travel(tree, moved);
      travel(moved, tree);
    }
  }
  expect([...wrong]).toEqual([]);
});
