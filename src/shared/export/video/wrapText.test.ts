import { expect, test } from 'vitest';
import { wrapText } from './wrapText';

test.each([
  [' ', []],
  ['ab  cd\nef', ['ab cd', 'ef']],
  ['abcdefg hi', ['abcde', 'fg hi']],
  ['abcdefghijklmnop', ['abcde', 'fghi…']],
  ['abcde fgh i jklmn', ['abcde', 'fgh…']],
  ['😀😀😀😀😀', ['😀😀', '😀😀…']],
])('%j in two lines of five', (text, lines) => {
  expect(wrapText(({ length }) => length, text, 5, 2)).toEqual(lines);
});
