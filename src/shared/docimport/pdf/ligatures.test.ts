import { expect, test } from 'vitest';
import { unnamedLigatures } from './ligatures';

/** Its only table makes glyph 0x19f from 0x19a and 0x15d. */
const font = new Uint8Array(
  [
    [1, 0, 1, 0, 0, 0, 0x4753, 0x5542, 0, 0, 0, 28, 0, 54],
    // The table's head, its list of lookups, and a lookup with an extension.
    [1, 0, 0, 0, 10, 1, 4, 7, 0, 1, 8, 1, 4, 0, 8],
    // The ligatures, and the glyphs that these begin with.
    [1, 18, 1, 8, 1, 4, 0x19f, 2, 0x15d, 1, 1, 0x19a],
  ]
    .flat()
    .flatMap((short) => [short >> 8, short & 255]),
);
const map = (pairs: string) =>
  `1 begincodespacerange <0000> <FFFF> endcodespacerange beginbfchar ${pairs} endbfchar`;

test.each([
  ['is read as its letters', '<019A> <0074> <015D> <0069>', [['Ɵ', 'ti']]],
  ['stays when it has a name', '<019A> <0074> <015D> <0069> <019F> <0021>', []],
  ['stays when its character may be meant', '<019A> <0074> <015D> <0069> <0020> <019F>', []],
  ['stays when a letter is unknown', '<019A> <0074>', []],
])('a ligature %s', (_, pairs, expected) => {
  expect([...unnamedLigatures(font, map(pairs))]).toEqual(expected);
});
