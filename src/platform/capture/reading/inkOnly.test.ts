import { expect, test } from 'vitest';
import { inkOnly } from './inkOnly';

const SIZE = 96;

test.each([
  ['below', (_: number, y: number) => y < 40],
  ['beside', (x: number) => x < 40],
])('a letter %s a dark area, in the same tile, is dark on white', (_, isDark) => {
  const grey = Buffer.from(
    Array.from({ length: SIZE * SIZE }, (_, at) => (isDark(at % SIZE, Math.floor(at / SIZE)) ? 0 : 255)),
  );
  const dot = 43 * SIZE + 43;
  grey[dot] = 0;
  expect([...inkOnly(grey, SIZE, SIZE).entries()].filter(([, ink]) => ink < 255)).toEqual([[dot, 0]]);
});

test('the strokes of large print stay', () => {
  const isStem = (at: number) => {
    const [x, y] = [at % SIZE, Math.floor(at / SIZE)];
    return x >= 40 && x < 49 && y >= 20 && y < 72;
  };
  const grey = Buffer.from(Array.from({ length: SIZE * SIZE }, (_, at) => (isStem(at) ? 0 : 255)));
  expect(inkOnly(grey, SIZE, SIZE)).toEqual(grey);
});
