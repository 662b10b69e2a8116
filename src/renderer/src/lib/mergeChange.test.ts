import { expect, test } from 'vitest';
import { mergeChange } from './mergeChange';

const item = (id: string, text: string, kind = 'info') => ({ id, text, kind });

test.each([
  ['what it left alone stays', { a: 1, b: 1 }, { a: 1, b: 2 }, { a: 5, b: 1 }, { a: 5, b: 2 }],
  ['nothing to merge with', { a: null }, { a: { b: 1 } }, { a: null }, { a: { b: 1 } }],
  [
    'members keep what was written into them',
    [item('x', ''), item('y', '')],
    [item('y', '', 'warning')],
    [item('x', 'Gone'), item('y', 'Typed'), item('z', 'New')],
    [item('y', 'Typed', 'warning'), item('z', 'New')],
  ],
  [
    'a member comes back, and one removed since does not',
    [item('y', '')],
    [item('x', 'Back'), item('y', 'Other')],
    [],
    [item('x', 'Back')],
  ],
])('%s', (_, from: unknown, to, now, merged) => {
  expect(mergeChange(from, to, now)).toEqual(merged);
});
