import { expect, test } from 'vitest';
import { formatDate, plural } from './format';

// Local time, whatever the machine's zone.
const afternoon = new Date(2026, 2, 7, 14, 5).toISOString();

test.each([
  ['MM/DD/YYYY', '03/07/2026 14:05'],
  ['DD/MM/YYYY', '07/03/2026 14:05'],
  ['YYYY-MM-DD', '2026-03-07 14:05'],
  ['something else', '03/07/2026 14:05'],
])('dates read in the format %s', (format, expected) => {
  expect(formatDate(afternoon, format)).toBe(expected);
  expect(formatDate(afternoon, format, false)).toBe(expected.split(' ')[0]);
});

test('an unreadable time reads as nothing', () => {
  expect(formatDate('', 'MM/DD/YYYY')).toBe('');
  expect(formatDate('yesterday', 'MM/DD/YYYY')).toBe('');
});

test('only exactly one takes the singular', () => {
  expect([1, 0, 1.5, -1].map((n) => plural(n, 'step'))).toEqual([
    '1 step',
    '0 steps',
    '1.5 steps',
    '-1 steps',
  ]);
  expect(plural(2, 'copy', 'copies')).toBe('2 copies');
});
