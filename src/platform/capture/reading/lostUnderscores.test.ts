import { expect, test } from 'vitest';
import { withUnderscores } from './lostUnderscores';

/** Two words of letters eight pixels wide, whose baseline is at 10. */
const words = ['malte', 'jensen'].map((text, at) => ({
  text,
  ...{ x: at * 48, y: 0, width: text.length * 8, height: 10 },
}));

test.each([
  ['an underscore between them', (x: number, y: number) => y === 12 && x >= 40 && x < 48, ['malte_jensen']],
  ['a blank', () => false, ['malte', 'jensen']],
  ['an underline below both', (_: number, y: number) => y === 12, ['malte', 'jensen']],
  [
    'the letters of the next row',
    (x: number, y: number) => y >= 12 && x >= 40 && x < 47,
    ['malte', 'jensen'],
  ],
])('two words with %s', (_, hasInk, texts) => {
  expect(withUnderscores(words, hasInk).map(({ text }) => text)).toEqual(texts);
});
