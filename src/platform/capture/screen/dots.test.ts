import sharp from 'sharp';
import { expect, test } from 'vitest';
import { showsDots, showsLetters } from './dots';

async function fieldShowing(shown: string) {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="30"><rect width="200" height="30" fill="#eee"/>
    <text x="5" y="20" font-family="sans-serif" font-size="15">${shown}</text></svg>`;
  const data = await sharp(Buffer.from(svg)).ensureAlpha().raw().toBuffer();
  return { width: 200, height: 30, data };
}

/** As GTK sets its letters. */
const onWholePixels = (text: string) =>
  Array.from(text, (sign, at) => `<tspan x="${5 + at * 10}">${sign}</tspan>`).join('');

const large = (text: string) => `<tspan y="28" font-size="30">${text}</tspan>`;

test.each([
  ['hunter22', '••••••••', true],
  ['i', large('i'), false],
  ['Mississippi', large('Mississippi'), false],
  ['pw', '●●', true],
  ['a.b.c', '●●●●●', true],
  ['hunter22', onWholePixels('********'), true],
  ['00000001', onWholePixels('********'), true],
  ['10000000', onWholePixels('10000000'), false],
  ['hunter22', 'hunter22', false],
  ['oeao', 'oeao', false],
  ['vwxyz 4727 Kyk', 'vwxyz 4727 Kyk', false],
  ['1.2.3.4.5', '1.2.3.4.5', false],
])('“%s” shown as “%s” is hidden: %s', async (text, shown, isHidden) => {
  expect(showsDots(await fieldShowing(shown), text)).toBe(isHidden);
});

test.each([
  ['hunter22', true],
  ['7', true],
  ['', false],
  ['|', false],
  ['●●●|', false],
])('a field that shows “%s” shows letters: %s', async (shown, expected) => {
  expect(showsLetters(await fieldShowing(shown))).toBe(expected);
});
