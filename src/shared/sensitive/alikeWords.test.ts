import { expect, it } from 'vitest';
import { areAlike } from './alikeWords';

it.each([
  ['Wilhelmina', 'Withelmina', true],
  ['Baker', 'Baiker', true],
  ['Lindqvist', 'Lindqvst', true],
  ['Keller', 'Kelfes', false],
  ['Keller', 'Kellerin', false],
  ['Anna', 'Arna', false],
  ['ILSE', 'llse', true],
  ['DE03', 'DEO3', true],
  ['12345', '12346', false],
  ['12345', '2345', false],
  ['order12', 'order13', false],
  ['Müller', 'Miiller', true],
  ['Süßmuth', 'StiBmuth', true],
  ['Kjær', 'Kjeer', true],
  ['Müller', 'Muster', false],
  ['Анна', 'АННА', true],
  ['Анна', 'Инна', false],
])('“%s” may have been read as “%s”: %s', (word, read, expected) => {
  expect(areAlike(word, read)).toBe(expected);
});
