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

test('a letter whose strokes fill the surroundings is as dark as any other', async () => {
  const isStem = (x: number) => (x >= 24 && x < 33) || (x >= 52 && x < 61);
  const isBar = (x: number, y: number) => x >= 24 && x < 61 && y >= 44 && y < 53;
  const isLetter = (x: number, y: number) => y >= 24 && y < 72 && (isStem(x) || isBar(x, y));
  const letter = picture((x, y) => (isLetter(x, y) ? BLACK : WHITE));
  expect(await inkOnly(letter, SIZE, SIZE, 13)).toEqual(letter);
  const pale = picture((x, y) => (isLetter(x, y) ? WHITE : BLACK));
  expect(await inkOnly(pale, SIZE, SIZE, 13)).toEqual(letter);
});

test('bold letters on a narrow bar are dark on white', async () => {
  const isBar = (y: number) => y >= 33 && y < 63;
  const isStem = (at: number) => at < 4 || (at >= 8 && at < 12);
  const isLetter = (x: number, y: number) =>
    x >= 10 && x < 80 && y >= 41 && y < 55 && (isStem((x - 10) % 14) || (y < 44 && (x - 10) % 14 < 12));
  const grey = picture((x, y) => (!isBar(y) || isLetter(x, y) ? WHITE : BLACK));
  const ink = picture((x, y) => (isLetter(x, y) ? BLACK : WHITE));
  expect(await inkOnly(grey, SIZE, SIZE, 13)).toEqual(ink);
});

test('the soft edges of pale letters on a narrow bar are no letters', async () => {
  const isBar = (y: number) => y >= 30 && y < 66;
  const isLetter = (x: number, y: number) => y >= 40 && y < 56 && x >= 20 && x < 76;
  const greyIn = (x: number) => [100, WHITE, WHITE][x % 8] ?? BLACK;
  const grey = picture((x, y) => (!isBar(y) ? WHITE : isLetter(x, y) ? greyIn(x) : BLACK));
  const ink = picture((x, y) => (isLetter(x, y) ? WHITE - greyIn(x) : WHITE));
  expect(await inkOnly(grey, SIZE, SIZE, 13)).toEqual(ink);
});

test('a button is no letter, and the text on it is read', async () => {
  const isStroke = (x: number, y: number) => y >= 42 && y < 52 && (x === 44 || x === 50);
  const isButton = (x: number, y: number) => y >= 36 && y < 58 && x >= 32 && x < 64;
  const grey = picture((x, y) => (isButton(x, y) && !isStroke(x, y) ? BLACK : WHITE));
  const ink = await inkOnly(grey, SIZE, SIZE, 13);
  expect([44, 47, 50].map((x) => ink[46 * SIZE + x])).toEqual([BLACK, WHITE, BLACK]);
});
