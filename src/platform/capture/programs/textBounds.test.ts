import { expect, it, vi } from 'vitest';
import type { PhysicalRect } from '../../types';
import type { Ref } from './bus';
import { ROLE } from './roles';
import { boundsWithin } from './textBounds';
import { base, type Toolkit } from './toolkits/base';
import { qt } from './toolkits/qt';

const LETTER = { width: 8, height: 14 };
const LENGTH = 10;
const CONTROL = { x: 100, y: 50, width: 400, height: 200 };

const shown = vi.hoisted(() => ({
  role: 0,
  control: {} as PhysicalRect,
  /** Where the text begins. */
  text: { x: 120, y: 60 },
  /** What the program tells for the whole of it. */
  range: null as PhysicalRect | null,
  toolkit: null as Toolkit | null,
}));

const placeOf = (start: number, end: number): PhysicalRect => ({
  x: shown.text.x + start * LETTER.width,
  y: shown.text.y,
  width: (end - start) * LETTER.width,
  height: LETTER.height,
});

vi.mock('./extents', () => ({
  extentsOf: async ([, path]: Ref) =>
    path === 'view' ? { x: 0, y: 0, width: 900, height: 700 } : shown.control,
  textExtents: async (_: Ref, start: number, end: number) => shown.range ?? placeOf(start, end),
  letterExtents: async (_: Ref, at: number) => placeOf(at, at + 1),
}));
vi.mock('./tree', () => ({
  SPACE: {},
  childCountOf: async () => 0,
  parentOf: async () => [':1.7', 'view'],
  roleOf: async () => shown.role,
}));
vi.mock('./toolkit', () => ({ toolkitOf: async () => shown.toolkit }));
vi.mock('./bus', () => ({
  ask: async (_ref: Ref, _question: string, _types: string, x: number) =>
    Math.floor((x - shown.text.x) / LETTER.width),
}));

it('leaves a text that wraps to OCR where letters have no places', async () => {
  const control = { x: 100, y: 50, width: 40, height: 32 };
  Object.assign(shown, { role: ROLE.static, control, range: { x: 0, y: 0, width: 0, height: 0 } });
  const text = { control: [':1.7', 'control'] as Ref, text: 'x'.repeat(LENGTH), start: 0 };
  expect(await boundsWithin(text, { start: 0, end: LENGTH }, { scale: 1, x: 0, y: 0 })).toEqual([]);
});

it.each([
  [
    'a field that has scrolled its beginning away',
    { role: ROLE.text, text: { x: 80, y: 60 } },
    { x: 100, width: 60 },
  ],
  ['a page that is told too far right', { role: ROLE.page, text: { x: 80, y: 60 } }, { x: 80, width: 80 }],
  [
    'a text right before a paragraph, which the program takes in',
    { role: ROLE.static, range: { x: 100, y: 60, width: 340, height: 70 } },
    { x: 120, width: 80 },
  ],
  [
    'small print, whose two lines are no higher than a large one',
    { role: ROLE.text, range: { x: 100, y: 60, width: 340, height: 28 } },
    { x: 120, width: 80 },
  ],
  [
    'a field of Qt, which leaves its frame out',
    {
      role: ROLE.text,
      toolkit: qt,
      control: { x: 100, y: 50, width: 400, height: 22 },
      text: { x: 100, y: 50 },
    },
    { x: 100, y: 50, width: 84, height: 22 },
  ],
])('finds a text in %s', async (_, program, place) => {
  Object.assign(shown, { control: CONTROL, text: { x: 120, y: 60 }, range: null, toolkit: base }, program);
  const text = { control: [':1.7', 'control'] as Ref, text: 'x'.repeat(LENGTH), start: 0 };
  const found = await boundsWithin(text, { start: 0, end: LENGTH }, { scale: 1, x: 0, y: 0 });
  expect(found).toEqual([{ y: 60, height: LETTER.height, ...place }]);
});
