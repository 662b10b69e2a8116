import { expect, test } from 'vitest';
import { eraseWaves } from './wavyLines';

const COLOURS: Record<string, [red: number, green: number, blue: number]> = {
  ' ': [255, 255, 255],
  '#': [0, 0, 0],
  '-': [192, 192, 192],
  r: [255, 0, 0],
  b: [0, 0, 255],
};

test('a wave under a word leaves the picture, and a grid line and low letters stay', () => {
  const rows = [
    '#  # ##  # #  #  ## #',
    '#  # # # # #  # #   #',
    'r   r   r   r   r   r',
    ' r r r r r r r r r r ',
    '--r---r---r---r---r--',
    ...Array<string>(4).fill(' '.repeat(21)),
    'b   b   b   b   b   b',
    ' b b b b b b b b b b ',
    '  b   b   b   b   b  ',
  ];
  const pixels = rows.join('');
  const inkOf = (text: string) => Buffer.from(Array.from(text, (pixel) => COLOURS[pixel]![1]));
  const ink = inkOf(pixels);
  const rgb = Buffer.from(Array.from(pixels, (pixel) => COLOURS[pixel]!).flat());
  eraseWaves(ink, { rgb, width: 21, height: rows.length });
  expect(ink).toEqual(inkOf(pixels.replaceAll('-r', '--').replaceAll('r', ' ')));
});
