import { expect, test } from 'vitest';
import { settledNumber, shownNumber, typedNumber } from './numberText';

const free = { min: 100, max: 500, step: 1, snap: false };
const fives = { min: 0, max: 100, step: 5, snap: true };
const tenths = { min: 0, max: 2, step: 0.1, snap: true };

test.each([
  ['1', free, null, 100],
  ['14', free, null, 100],
  ['140', free, 140, 140],
  ['140.123', free, 140.123, 140.123],
  ['900', free, null, 500],
  ['12', fives, null, 10],
  ['15', fives, 15, 15],
  ['0.3', tenths, 0.3, 0.3],
  ['0.34', tenths, null, 0.3],
  ['', free, null, null],
  ['  ', free, null, null],
  ['1e999', free, null, null],
  ['12px', free, null, null],
])('%j typed into a box of %o', (text, range, typed, settled) => {
  expect(typedNumber(text, range)).toBe(typed);
  expect(settledNumber(text, range)).toBe(settled);
});

test('a value shows with two decimals at most', () => {
  expect([12, 1.239, Number.NaN].map(shownNumber)).toEqual(['12', '1.24', '0']);
});
