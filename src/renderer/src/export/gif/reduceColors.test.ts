import { expect, it } from 'vitest';
import { reduceColors } from './reduceColors';

it('keeps the colours of filled areas apart and exact, however many others there are', () => {
  const [white, grey] = [0xffffffff, 0xfff9f5f1];
  const noise = Uint32Array.from({ length: 5000 }, (_, at) => 0xff000000 + ((at * 7919) % 0xffffff));
  const alike = [0xfffefffe, 0xfffbfffb];
  const pixels = Uint32Array.of(...alike, ...noise, ...Array(9000).fill(white), ...Array(9000).fill(grey));
  const { palette, indexes } = reduceColors(pixels.buffer);
  expect(palette.length).toBeLessThanOrEqual(256);
  expect(palette[indexes[6000]!]).toEqual([255, 255, 255]);
  expect(palette[indexes.at(-1)!]).toEqual([0xf1, 0xf5, 0xf9]);
  expect(reduceColors(Uint32Array.of(...Array(64).fill(white)).buffer).palette).toEqual([[255, 255, 255]]);
});
