import sharp from 'sharp';
import { expect, it } from 'vitest';
import { isOtherText } from './otherText';
import type { Patch } from './patch';

const AREA = { x: 300, y: 200, width: 200, height: 18 };
const ADDRESS = 'ada@engines.example';

async function line(text: string, style = '', over = '', paper = '#fff'): Promise<Patch> {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="18"><rect width="200" height="18" fill="${paper}"/>
    <text x="2" y="14" font-family="sans-serif" font-size="13" ${style}>${text}</text>${over}</svg>`;
  const data = await sharp(Buffer.from(drawing)).ensureAlpha().raw().toBuffer();
  return { area: AREA, pixels: { width: 200, height: 18, data } };
}

it.each([
  ['in other colours', 'fill="#fff"', '', '#1a73e8'],
  ['faded', 'opacity=".25"'],
  ['moved by a pixel', 'transform="translate(1 1)"'],
  ['moved aside by a scroll bar', 'transform="translate(7.5 0)"'],
  ['scaled a little', 'transform="scale(.98)"'],
  ['in bold letters', 'font-weight="bold"'],
  ['beside a menu', '', '<rect x="70" width="130" height="18" fill="#fff" stroke="#888"/>'],
  ['beneath a mark', '', '<circle cx="40" cy="9" r="11" fill="none" stroke="red" stroke-width="3"/>'],
])('knows a text again %s', async (_, style, over = '', paper = '#fff') => {
  const [one, other] = [await line(ADDRESS), await line(ADDRESS, style, over, paper)];
  expect([isOtherText(one, other, AREA), isOtherText(other, one, AREA)]).toEqual([false, false]);
});

it.each(['Waiting for approval', 'Invoice not yet paid'])('tells “%s” from an address', async (text) => {
  expect(isOtherText(await line(text), await line(ADDRESS), AREA)).toBe(true);
});
