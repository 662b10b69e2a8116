import { childrenOf, placementsFrom } from '@shared/steptree';
import { outlineOf, treeOf } from '@shared/testTree';
import { expect, test } from 'vitest';
import { placeCopy, without } from './placeCopy';

/** Small letters are the person's own steps. */
test.each([
  ['nothing', 'a X b Y c', 'X Y', 'X Y', 'a X b Y c'],
  ['a new step', 'a X b Y c', 'X Y', 'X N Y', 'a X N b Y c'],
  ['a new last step', 'a(X b Y c)', 'X Y', 'X Y N', 'a(X b Y N c)'],
  ['a new first step', 'a(X b) c(Y)', 'X Y', 'N X Y', 'a(N X b) c(Y)'],
  ['a new substep', 'a X(b Y) c', 'X(Y)', 'X(N Y)', 'a X(b N Y) c'],
  ['a first substep', 'a X(b) c', 'X', 'X(N)', 'a X(N b) c'],
  ['a step less', 'a X(b Y(c)) d', 'X(Y)', 'Y', 'a b Y(c) d'],
  ['other steps', 'a X b Y c', 'X Y', 'N(M)', 'a N(M) b c'],
  ['another order', 'a X b Y c Z d', 'X Y Z', 'X Z Y', 'a X Z b Y c d'],
  ['another nesting', 'a X b Y(c) d', 'X Y', 'X(Y)', 'a X(Y(c)) b d'],
  ['only what moved, though the person moved others', 'Z a Y b X', 'X Y Z', 'X Y Z N', 'Z N a Y b X'],
  ['a nesting that the person has the other way round', 'a Y(X b) c', 'X Y', 'X(Y)', 'a X(Y(b)) c'],
])('a copy follows its set by %s', (_, guide, before, now, expected) => {
  const old = treeOf(before).map(({ id }) => id);
  const left = without(childrenOf(treeOf(before)), new Set(old.filter((id) => !now.includes(id))));
  const placed = placeCopy(childrenOf(treeOf(guide)), old, left, treeOf(now));
  expect(outlineOf(placementsFrom(placed))).toBe(expected);
});
