import type { BlurMark } from '@shared/annotations';
import type { HiddenBlurs } from '@shared/transfer/package/guidePackage';
import { expect, test } from 'vitest';
import { picker } from '../../../test/support/cloudService/unsteady';
import { afterWriting, counted, decidesAll, decidesNothing, knowsMore, merged } from './blurCounts';

const blur = (id: string, x = 0, changes?: number) => ({
  ...({ kind: 'blur', id, x, y: 0, width: 10, height: 10, reason: 'manual' } as const),
  ...(changes && { changes }),
});

test.each<[string, Partial<HiddenBlurs>, BlurMark[], typeof decidesAll, HiddenBlurs]>([
  ['unchanged', { blurs: [blur('a')] }, [blur('a')], decidesAll, { blurs: [blur('a')], uncovered: [] }],
  ['moved', { blurs: [blur('a')] }, [blur('a', 5)], decidesAll, { blurs: [blur('a', 5, 1)], uncovered: [] }],
  ['removed', { blurs: [blur('a', 0, 1)] }, [], decidesAll, { blurs: [], uncovered: [blur('a', 0, 2)] }],
  [
    'back',
    { uncovered: [blur('a', 0, 1)] },
    [blur('a')],
    decidesNothing,
    { blurs: [blur('a', 0, 2)], uncovered: [] },
  ],
  ['not known', { blurs: [blur('a')] }, [], decidesNothing, { blurs: [blur('a')], uncovered: [] }],
])('a blur that is %s', (_, known, marks, decides, expected) => {
  expect(afterWriting({ blurs: [], uncovered: [], ...known }, marks, decides)).toEqual(expected);
});

test('an earlier place that somebody brings back without knowing the present one is hidden beside that', () => {
  const { blurs } = afterWriting({ blurs: [blur('a', 20)], uncovered: [] }, [blur('a')], decidesNothing);
  expect(blurs).toMatchObject([{ x: 0, width: 30, changes: 1 }]);
});

test('what an earlier version left in both lists of a row hides, also where another computer removed it', () => {
  const here = counted({ blurs: [blur('a')], uncovered: [blur('a'), blur('b')] });
  expect(here.uncovered).toEqual([blur('b', 0, 1)]);
  const there = counted({ blurs: [blur('b')], uncovered: [blur('a')] });
  for (const both of [merged(here, there), merged(there, here)])
    expect([both.blurs, both.uncovered].map((list) => list.map(({ id }) => id))).toEqual([['a'], ['b']]);
});

test('copies that exchange what they know agree, whatever was done and in whatever order they meet', () => {
  for (let seed = 1; seed <= 200; seed++) {
    const pick = picker(seed);
    let copies: HiddenBlurs[] = [1, 2, 3].map(() => ({ blurs: [blur('a'), blur('b', 50)], uncovered: [] }));
    const meet = (at: number, other: number) => {
      copies[at] = merged(copies[at]!, copies[other]!);
    };
    for (let round = 0; round < 12; round++) {
      const at = pick([0, 1, 2]);
      const marks = copies[at]!.blurs.filter(() => pick([true, true, false]));
      const moved = marks.map(({ changes, ...mark }) => ({ ...mark, x: mark.x + pick([0, 0, 3.3]) }));
      copies[at] = afterWriting(copies[at]!, [...moved, ...pick([[], [blur(`new ${round}`)]])], decidesAll);
      if (pick([true, false])) meet(pick([0, 1, 2]), pick([0, 1, 2]));
    }
    for (const [at, other] of [
      [0, 1],
      [1, 2],
      [2, 0],
      [0, 1],
      [1, 0],
    ] as const)
      meet(at, other);
    copies = copies.map((copy) => merged(copy, copies[0]!));
    for (const copy of copies)
      for (const other of copies) expect(knowsMore(copy, other), `seed ${seed}`).toBe(false);
  }
});
