import sharp from 'sharp';
import { expect, test } from 'vitest';
import { inkedColumns } from './ink';
import { placeInLine } from './textPlace';

const [BEFORE, VALUE, AFTER] = ['Please write to ', 'william.moore@acme.io', ' if it is still ill'];
const TEXT = BEFORE + VALUE + AFTER;
const PART = { start: BEFORE.length, end: BEFORE.length + VALUE.length };

async function inkOf(text: string, font: string) {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="20"><rect width="600" height="20" fill="#223"/>
    <text y="14" fill="#ddd" font-family="${font}" font-size="14">${text}</text></svg>`;
  const data = await sharp(Buffer.from(svg)).ensureAlpha().raw().toBuffer();
  return inkedColumns({ width: 600, height: 20, data });
}

test.each(['sans-serif', 'serif', 'monospace'])(
  'a value in a line of %s is placed by the blanks around it',
  async (font) => {
    const [ink, before, through] = await Promise.all(
      [TEXT, BEFORE, BEFORE + VALUE].map((text) => inkOf(text, font)),
    );
    const line = { x: 0, y: 0, width: ink!.at(-1)!.end, height: 20 };
    const { x, width } = placeInLine(line, TEXT, PART, ink!);
    expect(x).toBe(ink![before!.length]!.start);
    expect(x + width).toBe(through!.at(-1)!.end);
  },
);

test('ink that is not the text leaves the estimate with its margins', () => {
  const line = { x: 0, y: 0, width: 400, height: 20 };
  const stripes = Array.from({ length: 12 }, (_, index) => ({ start: index * 34, end: index * 34 + 33 }));
  expect(placeInLine(line, TEXT, PART, stripes)).toEqual(placeInLine(line, TEXT, PART, []));
});
