import sharp from 'sharp';
import { expect, test } from 'vitest';
import { completedLines } from './cutOffLines';
import { pictureOf } from './readablePicture';

const [width, height] = [400, 120];
/** Where the letters stand on their line. */
const BASELINE = 70;

const strokes = (count: number, apart: number, height: number) =>
  Array.from({ length: count }, (_, at) => ({
    input: { create: { width: 3, height, channels: 3, background: '#222' } } as const,
    left: 40 + apart * at,
    top: BASELINE - 12,
  }));

const row = [...strokes(12, 12, 12), ...strokes(8, 48, 40)];
/** Some reach further down, as "p" does. */
const withTails = [...strokes(48, 6, 12), ...strokes(12, 24, 18)];

/** A row of cells with a line of letters, of which a grey bar covers what lies below `edge`. */
async function page(edge: number, letters = row) {
  const bar = { create: { width, height: height - edge, channels: 3, background: '#ccc' } } as const;
  const grey = await sharp({ create: { width, height, channels: 3, background: '#fff' } })
    .composite([...letters, { input: bar, left: 0, top: edge }])
    .extractChannel(0)
    .raw()
    .toBuffer();
  return pictureOf(grey, width, height);
}

test('a line that an edge cuts off is completed, and its addresses lie where its upper half shows', async () => {
  const completed = (await completedLines(await page(BASELINE - 5)))!;
  const word = (text: string, x: number) => ({ text, x, y: 16, width: 8 * text.length, height: 12 });
  const words = [
    word('Ask', 40),
    word('anna', 70),
    word('keller@exam', 108),
    word('com', 202),
    word('now', 300),
  ];
  const [found, ...others] = completed.addressesIn({ text: '', words });
  expect(found?.words).toMatchObject([{ x: 70, width: 156, y: BASELINE - 12, height: 7 }]);
  expect(others).toEqual([]);
  const addressesIn = (text: string) => {
    const parts = Array.from(text.matchAll(/\S+/g), ({ 0: part, index }) => word(part, 40 + 8 * index));
    return completed.addressesIn({ text, words: parts });
  };
  expect(addressesIn('anna@northwind example')).toMatchObject([{ words: [{ x: 40, width: 176 }] }]);
  expect(addressesIn('annakeller @northwind')).toHaveLength(1);
  const ordinary = ['Reviewed by @rossi', '12 chairs @ 45', 'Install react@18'];
  expect(ordinary.flatMap(addressesIn)).toEqual([]);
});

test.each([
  ['above an edge', row],
  ['of which some letters reach an edge', withTails],
])('a whole line %s is not cut off', async (_, letters) => {
  await expect(page(BASELINE + 2, letters).then(completedLines)).resolves.toBeUndefined();
});

test('of many lines that seem cut off, only a few are completed', async () => {
  const grey = Buffer.from(
    Array.from({ length: width * 1200 }, (_, at) => {
      const y = Math.floor(at / width) % 24;
      if (y === 0) return 200;
      return y > 14 && (at % width) % 12 < 3 ? 34 : 255;
    }),
  );
  const completed = await completedLines(await pictureOf(grey, width, 1200));
  expect(completed!.picture.height).toBeLessThan(300);
});
