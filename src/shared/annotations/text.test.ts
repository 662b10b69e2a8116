import { expect, test } from 'vitest';
import type { TextStyle } from '.';
import { layoutText, wrapLines } from './text';

const perCharacter = (text: string) => text.length;

test.each([
  ['words move whole', 'one two three', 7, ['one two', 'three']],
  ['typed blanks stay inside a line and go at its end', 'a  b   cc', 4, ['a  b', 'cc']],
  ['a word wider than the box is broken', 'go abcdefghij k', 4, ['go', 'abcd', 'efgh', 'ij k']],
  ['empty lines stay', 'a\n\nb\n', 9, ['a', '', 'b', '']],
  ['line breaks of other systems and of office programs', 'a\r\nb\rc\vd', 9, ['a', 'b', 'c', 'd']],
  ['nothing fits', 'abc', 0, ['a', 'b', 'c']],
  ['a character made of two units stays whole', 'ab😀😀', 3, ['ab', '😀', '😀']],
])('%s', (_, text, width, lines) => {
  expect(wrapLines(text, width, perCharacter)).toEqual(lines);
});

test('breaking a very long word takes few measurements', () => {
  let measured = 0;
  const lines = wrapLines('x'.repeat(20_000), 40, (text) => {
    measured += text.length;
    return text.length;
  });
  expect(lines).toHaveLength(500);
  expect(measured).toBeLessThan(500_000);
});

test('a text box is as high as its lines', () => {
  const style = { fontSize: 22, bold: false, italic: false } as TextStyle;
  expect(layoutText('', 200, style)).toEqual({ lines: [''], height: 29 + 20 });
  expect(layoutText('a\nb', 200, style).height).toBe(2 * 29 + 20);
});
