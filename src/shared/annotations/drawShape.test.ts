import { expect, test } from 'vitest';
import { renumberBadges } from './badges';
import { withColor } from './colors';
import { DEFAULTS, normalizeDefaults } from './drawingDefaults';
import { clampCrop, type DrawInput, drawShape } from './drawShape';

const image = { width: 800, height: 600 };
const at = (x: number, y: number) => ({ x, y });

const drawn = (input: Partial<DrawInput>) =>
  drawShape({
    tool: 'rect',
    start: at(100, 100),
    end: at(120, 60),
    shift: false,
    defaults: DEFAULTS,
    image,
    existing: [],
    dragged: true,
    ...input,
  })!;

test.each<[string, Partial<DrawInput>, object]>([
  ['a square with Shift', { shift: true }, { x: 100, y: 60, width: 40, height: 40 }],
  [
    'an arrow always has a head',
    { tool: 'arrow', defaults: normalizeDefaults({ arrow: { heads: 'none' } }) },
    { heads: 'end', variant: 'classic' },
  ],
  ['a narrow text', { tool: 'text' }, { width: 60 }],
  ['a clicked text', { tool: 'text', dragged: false }, { width: 260 }],
  [
    'no white text in a bubble',
    { tool: 'callout', defaults: normalizeDefaults({ textStyle: { color: '#ffffff' } }) },
    { textStyle: { color: '#111827' } },
  ],
  [
    'a lens at the right edge',
    { tool: 'magnify', start: at(700, 0), end: at(750, 30) },
    { x: 576, y: 0, width: 100 },
  ],
  [
    'keys without a text',
    { tool: 'keys', defaults: normalizeDefaults({ keys: { text: ' + ' } }) },
    { keys: ['Ctrl', 'C'], y: 83 },
  ],
])('draws %s', (_, input, mark) => {
  expect(drawn(input)).toMatchObject(mark);
});

test.each([
  [
    { x: -20, y: 10.4, width: 120, height: 900 },
    { x: 0, y: 10, width: 100, height: 590 },
  ],
  [
    { x: 100.5, y: 10, width: 699.5, height: 100 },
    { x: 101, y: 10, width: 699, height: 100 },
  ],
  [{ x: -5, y: -5, width: 900, height: 900 }, null],
  [{ x: 10, y: 10, width: 100, height: 7.6 }, null],
])('a crop is held on the image: %o', (frame, crop) => {
  expect(clampCrop(frame, image)).toEqual(crop);
});

test('badges are renumbered in reading order and stay in their places in the list', () => {
  const badges = [at(200, 300), at(300, 100), at(100, 110)].map((start) => drawn({ tool: 'badge', start }));
  expect(renumberBadges(badges)).toMatchObject([{ value: 3 }, { value: 2 }, { value: 1 }]);
});

test.each([
  ['rgba(239,68,68,0.18)', 'rgba(59,130,246,0.18)'],
  ['#ef4444', '#ef4444'],
])('only a tint follows a new colour: %s', (fill, then) => {
  const rect = drawn({ defaults: normalizeDefaults({ style: { fill } }) });
  expect(withColor(rect, '#3b82f6')).toMatchObject({ style: { stroke: '#3b82f6', fill: then } });
});
