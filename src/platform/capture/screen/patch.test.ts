import sharp from 'sharp';
import { expect, it } from 'vitest';
import { keepsLetters } from './patch';

/** A field with its border, as a page draws it, and what lies over it. */
async function field(text: string, over = '') {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="24"><rect width="200" height="24" fill="#fff"/>
    <rect x="1" y="1" width="198" height="22" rx="3" fill="none" stroke="#667" stroke-width="2"/>
    <text x="7" y="17" font-family="sans-serif" font-size="13">${text}</text>${over}</svg>`;
  const { data, info } = await sharp(Buffer.from(drawing))
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  return { width: info.width, height: info.height, data };
}

it.each([
  ['behind a dark shade', 'Wombat-Kajak12', '<rect width="200" height="24" opacity=".7"/>', true],
  ['beside a dialog', 'Wombat-Kajak12', '<rect x="50" width="150" height="24" fill="#eee"/>', true],
  ['not beneath one', 'Wombat-Kajak12', '<rect width="200" height="24" fill="#eee"/>', false],
  ['not once the field is empty', '', '', false],
  ['not once it shows dots', '••••••••••••••', '', false],
  ['not in the place of another text', 'Northern Road 12', '', false],
])('knows the letters of a field again: %s', async (_, text, over, expected) => {
  expect(keepsLetters(await field('Wombat-Kajak12'), await field(text, over))).toBe(expected);
});
