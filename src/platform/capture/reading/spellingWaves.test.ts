import { expect, test } from 'vitest';
import { clearSpellingWaves } from './spellingWaves';

const COLOURS: Record<string, number[]> = { '#': [0, 0, 0], r: [255, 0, 0], ' ': [255, 255, 255] };

/** What is left of the ink; "#" is black and "r" red. */
function cleared(drawing: string[]): string[] {
  const width = drawing[0]!.length;
  const pixels = [...drawing.join('')];
  const ink = Buffer.from(pixels.map((pixel) => (pixel === ' ' ? 255 : 0)));
  clearSpellingWaves(ink, Buffer.from(pixels.flatMap((pixel) => COLOURS[pixel]!)), width);
  return drawing.map((row, y) => row.replace(/./g, (pixel, x) => (ink[y * width + x] === 255 ? ' ' : pixel)));
}

test('the wave under a black word goes, and red letters stay', () => {
  const blank = Array<string>(5).fill(' '.repeat(20));
  const word = [
    ...['  ###    ###   ###  ', '  #  #   #  #  #    ', '  #  #   #  #   ##  '],
    ...['  #  #   #  #     # ', '  ###    ###   ###  ', '  #      #     #    '],
  ];
  const wave = ['r   rr   rr   rr   r', ' r r  r r  r r  r r ', '  r    r    r    r  '];
  const red = word.map((row) => row.replaceAll('#', 'r'));
  expect(cleared([...blank, ...word, ...wave, ...blank])).toEqual([
    ...[...blank, ...word],
    ...[...blank, ...blank].slice(2),
  ]);
  expect(cleared([...blank, ...red, ...blank])).toEqual([...blank, ...red, ...blank]);
});
