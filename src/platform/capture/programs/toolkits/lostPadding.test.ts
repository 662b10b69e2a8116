import { expect, it } from 'vitest';
import { lostPadding } from './lostPadding';

const HEADER = { x: 294, y: -5, width: 592, height: 46 };

it.each([
  ['around the buttons of a header', [294, -5, 40, 34], [654, -5, 218, 34], 6],
  ['around the one text of a button', [294, -5, 568, 36], null, 5],
  ['nowhere around a button in the middle', [494, 1, 192, 34], null, 0],
  ['nowhere where a short text begins', [294, -5, 60, 20], null, 0],
])('finds the padding that was left out %s', (_, first, second, padding) => {
  const parts = [first, second].flatMap((part) => {
    const [x, y, width, height] = part ?? [];
    return part ? [{ x: x!, y: y!, width: width!, height: height! }] : [];
  });
  expect(lostPadding(HEADER, parts)).toEqual({ x: padding, y: padding });
});

it('puts what a page shows where the page is', () => {
  expect(lostPadding(HEADER, [{ ...HEADER, x: 362 }])).toEqual({ x: -68, y: 0 });
});

it('keeps the rows of a sidebar as far from its top as from its sides', () => {
  const rows = [0, 38].map((y) => ({ x: 300, y: y - 5, width: 580, height: 36 }));
  const list = { ...HEADER, height: 500 };
  expect([true, false].map((isList) => lostPadding(list, rows, isList).y)).toEqual([6, 0]);
});
