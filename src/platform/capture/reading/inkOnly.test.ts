import { expect, test } from 'vitest';
import { inkOnly } from './inkOnly';

const SIZE = 96;
const SURROUNDINGS = 21;
const [WHITE, PALE, BLACK] = [255, 215, 0];

/** A picture with one grey for each pixel. */
const picture = (greyAt: (x: number, y: number) => number) =>
  Buffer.from(Array.from({ length: SIZE * SIZE }, (_, at) => greyAt(at % SIZE, Math.floor(at / SIZE))));

test.each([
  ['below', (_: number, y: number) => y < 40],
  ['beside', (x: number) => x < 40],
])('a pale letter %s a dark area, in the same tile, is dark on white', async (_, isDark) => {
  const isDot = (x: number, y: number) => x === 43 && y === 43;
  const grey = picture((x, y) => (isDark(x, y) ? BLACK : isDot(x, y) ? PALE : WHITE));
  const ink = picture((x, y) => (isDot(x, y) ? BLACK : WHITE));
  expect(await inkOnly(grey, SIZE, SIZE, SURROUNDINGS)).toEqual(ink);
});

test('the strokes of large print stay', async () => {
  const grey = picture((x, y) => (x >= 40 && x < 49 && y >= 20 && y < 72 ? BLACK : WHITE));
  expect(await inkOnly(grey, SIZE, SIZE, SURROUNDINGS)).toEqual(grey);
});
