import { expect, test } from 'vitest';
import { placeholderProblem, savedPlaceholders } from './placeholderRows';

const rows = (...keys: string[]) => keys.map((key) => ({ key, value: ` ${key} ` }));

test.each([
  ['keys that differ in case, and two empty ones', ['Company', 'company', '', ' '], null],
  ['a space inside', ['a b'], 'Keys may only contain letters, numbers, - and _'],
  ['a letter outside a to z', ['größe'], 'Keys may only contain letters, numbers, - and _'],
  ['the same key twice', ['x', 'a', ' a '], 'Duplicate key: a'],
  ['both faults', ['a', 'a', 'b.c'], 'Keys may only contain letters, numbers, - and _'],
])('%s', (_, keys, problem) => {
  expect(placeholderProblem(rows(...keys))).toBe(problem);
});

test('keys are trimmed and values kept as typed; rows without a key are dropped', () => {
  expect(savedPlaceholders(rows(' company ', '  ', 'b'))).toEqual([
    { key: 'company', value: '  company  ' },
    { key: 'b', value: ' b ' },
  ]);
});
