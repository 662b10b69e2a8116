import { unionRects } from '@shared/rects';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import type { PhysicalRect } from '../../types';
import { LocatedTexts } from './locatedTexts';
import type { Pictured } from './pictured';

const WIDE = { x: 10, y: 10, width: 130, height: 20 };
const NARROW = { ...WIDE, width: 60 };
const ADDRESS = 'ada@oak.example';

/** A picture with this text in the wide place. */
const picture =
  (text: string, menu = 200, { from = 0, colours = ['#fff', '#000'], above = 0 } = {}): Pictured =>
  async (area: PhysicalRect) => {
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="40"><rect width="200" height="40" fill="${colours[0]}"/>
      <text x="12" y="${25 - above}" font-family="sans-serif" font-size="14" fill="${colours[1]}">${text}</text>
      <rect x="${menu}" y="${from}" width="200" height="40" fill="#ddd"/><text x="${menu + 9}" y="${from + 22}" font-size="12">Copy all</text></svg>`;
    const { x: left, y: top, width, height } = area;
    const part = sharp(Buffer.from(drawing)).extract({ left, top, width, height }).ensureAlpha().raw();
    return { area, pixels: { width, height, data: await part.toBuffer() } };
  };

it.each([
  ['that a drag has moved since', ADDRESS, 1, [NARROW], [WIDE]],
  ['whose program does not answer', ADDRESS, 1, [], [WIDE]],
  ['only once where it has not moved', ADDRESS, 1, [WIDE], []],
  ['not where the picture shows another one', 'Northern Road', 1, [], []],
  ['not where the picture shows nothing', '', 1, [], []],
  ['not where another one begins like it', 'ada@oak and more', 1, [], []],
  ['not where only its beginning is left, and nothing covers the rest', 'ada@oak', 1, [], []],
  ['not in another window', ADDRESS, 2, [], []],
])('finds a text again %s', async (_, shown, window, found, expected) => {
  const texts = new LocatedTexts();
  await texts.note(1, [ADDRESS], [[WIDE]], picture(ADDRESS));
  expect(await texts.placesIn(window, ADDRESS, found, picture(shown))).toEqual(expected);
});

it('finds what a menu without a border leaves of a text that the program still tells', async () => {
  const texts = new LocatedTexts();
  await texts.note(1, [ADDRESS], [[WIDE]], picture(ADDRESS));
  const [part] = await texts.placesIn(1, ADDRESS, [], picture('ada@oak'), true);
  expect(part).toEqual({ ...WIDE, width: expect.closeTo(60, -1.5) });
});

it('finds what a menu leaves of a text, and the whole text once the menu is closed', async () => {
  const texts = new LocatedTexts();
  await texts.note(1, [ADDRESS], [[WIDE]], picture(ADDRESS));
  const [beside] = await texts.placesIn(1, ADDRESS, [], picture(ADDRESS, 60));
  expect(beside).toEqual({ ...WIDE, width: expect.closeTo(50, -1) });
  await texts.note(1, [ADDRESS], [[beside!]], picture(ADDRESS, 60));
  expect(await texts.placesIn(1, ADDRESS, [], picture(ADDRESS))).toContainEqual(WIDE);
});

it('knows a text again that an editor draws a little higher and in other colours', async () => {
  const texts = new LocatedTexts();
  await texts.note(1, [ADDRESS], [[WIDE]], picture(ADDRESS));
  const edited = picture(ADDRESS, 200, { above: 1, colours: ['#00f', '#ff0'] });
  expect(await texts.placesIn(1, ADDRESS, [], edited)).toEqual([WIDE]);
});

it('finds the upper half of a text above a menu, and leaves the menu in sight', async () => {
  const texts = new LocatedTexts();
  await texts.note(1, [ADDRESS], [[WIDE]], picture(ADDRESS));
  const parts = await texts.placesIn(1, ADDRESS, [], picture(ADDRESS, 20, { from: 21 }));
  const bounds = unionRects(parts)!;
  expect(bounds).toMatchObject({ y: WIDE.y, width: expect.closeTo(WIDE.width, -1.5) });
  expect(parts.filter(({ x, width }) => x + width > 30).map(({ y, height }) => y + height)).toEqual([21]);
});

it('keeps a look for earlier pictures when its text has moved since', async () => {
  const texts = new LocatedTexts();
  await texts.note(1, [ADDRESS], [[WIDE]], picture(ADDRESS));
  await texts.note(1, [ADDRESS], [[{ ...WIDE, y: 0, height: 8 }]], picture('moved'));
  expect(await texts.placesIn(1, ADDRESS, [], picture(ADDRESS))).toEqual([]);
  expect(texts.all).toMatchObject([{ look: { area: WIDE } }, { look: { area: { y: 0 } } }]);
});

it.each([
  ['where a menu lies over it now', [{ x: 60, y: 0, width: 200, height: 40 }], 50],
  ['else where the program says', [], WIDE.width],
])('takes what the picture keeps of the look of a text %s', async (_, covered, width) => {
  const texts = new LocatedTexts();
  await texts.note(1, [ADDRESS], [[WIDE]], picture(ADDRESS));
  const seen = await texts.seenIn(1, ADDRESS, [WIDE], picture(ADDRESS, 60), covered);
  expect(seen).toEqual([{ ...WIDE, width: expect.closeTo(width, -1) }]);
});

it('leaves a covered text where the program says if the picture does not show all of it', async () => {
  const texts = new LocatedTexts();
  await texts.note(1, [ADDRESS], [[WIDE]], picture(ADDRESS));
  expect(await texts.seenIn(1, ADDRESS, [WIDE], async () => null, [WIDE])).toEqual([WIDE]);
});
