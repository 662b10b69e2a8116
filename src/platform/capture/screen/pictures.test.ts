import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { Pictures } from './pictures';
import { ScreenGrabber } from './screenGrabber';

const SCREEN = { x: 1000, y: 0, width: 300, height: 100 };
const FIELD = { x: 1040, y: 20, width: 200, height: 30 };

test.each([
  ['hunter2', true],
  ['●●●', true],
  ['', false],
])('a field that shows “%s” in the picture of a moment is filled: %s', async (shown, expected) => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="100"><rect width="300" height="100" fill="#ddd"/>
    <rect x="41" y="21" width="198" height="28" rx="5" fill="#fff" stroke="#36c" stroke-width="2"/>
    <text x="50" y="40" font-family="sans-serif" font-size="15" fill="#888">${shown}</text></svg>`;
  const data = await sharp(Buffer.from(svg)).ensureAlpha().raw().toBuffer();
  vi.spyOn(ScreenGrabber.prototype, 'grab').mockResolvedValue({ width: 300, height: 100, data });
  const pictures = new Pictures();
  pictures.look(1, SCREEN, false);
  pictures.keep(1, { ...SCREEN, x: 1020, width: 250 }, FIELD);
  expect(await pictures.isFilled(1, FIELD)).toBe(expected);
});
