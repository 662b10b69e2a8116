import sharp from 'sharp';
import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import type { Field } from './field';
import { lookForDots } from './hiddenText';
import { knownPasswordFields } from './tree';

const BOUNDS = { x: 0, y: 0, width: 200, height: 30 };

const program = vi.hoisted(() => ({ text: '', shown: '' }));

vi.mock('../../x11/connection', () => ({ connectX11: async () => ({}) }));
vi.mock('../screen/windows', () => ({ windowAt: async () => ({}), windowByHandle: async () => ({}) }));
vi.mock('./element', () => ({ placementAround: async () => ({ x: 0, y: 0, scale: 1 }) }));
vi.mock('./extents', () => ({ extentsOf: async () => BOUNDS }));
vi.mock('./fieldText', () => ({ textOf: async () => program.text }));
vi.mock('../screen/controlFace', () => ({
  patchOf: async () => {
    // GTK sets its letters on whole pixels.
    const letters = Array.from(program.shown, (sign, at) => `<tspan x="${5 + at * 10}">${sign}</tspan>`);
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="30"><rect width="200" height="30" fill="#eee"/>
      <text y="20" font-family="sans-serif" font-size="15">${letters.join('')}</text></svg>`;
    const data = await sharp(Buffer.from(svg)).ensureAlpha().raw().toBuffer();
    return { area: BOUNDS, pixels: { width: 200, height: 30, data } };
  },
}));

it.each([
  ['20000', '20000', false],
  ['hunter2', '•••••••', true],
])('knows whether a field hides “%s” that is being typed', async (text, shown, isHidden) => {
  Object.assign(program, { text, shown });
  const ref: Ref = [':1.1', text];
  const element = { frameworkId: 'GTK', bounds: BOUNDS };
  await lookForDots({ ref, element, kind: 'line', text: text.slice(0, -2) } as Field);
  expect(knownPasswordFields().includes(ref)).toBe(isHidden);
});
