import { describe, expect, test } from 'vitest';
import { ANNOTATION_KINDS, type Annotation } from '.';
import { bounds, hitTest, setBounds, topmostAt, translate } from './geometry';

const style = { stroke: '#000', fill: 'none', strokeWidth: 4, opacity: 1, dashed: false, shadow: false };
const mark = (kind: string, fields: object) => ({ id: 'a', kind, style, ...fields }) as unknown as Annotation;
const box = { x: 10, y: 20, width: 100, height: 50 };

const arrow = mark('arrow', { x1: 0, y1: 0, x2: 100, y2: 0, variant: 'classic', heads: 'end' });
const curved = mark('arrow', { x1: 0, y1: 0, x2: 100, y2: 0, variant: 'curved', heads: 'end' });
const pen = mark('pen', { points: [0, 0, 40, 0, 40, 30] });
const badge = mark('badge', { x: 50, y: 50, size: 20, value: 1 });
const keys = mark('keys', { x: 10, y: 10, size: 34, keys: ['Ctrl', 'C'] });
const callout = mark('callout', { ...box, tailX: 60, tailY: 170, text: '', textStyle: { fontSize: 22 } });
const outline = mark('click-marker', { x: 5, y: 6, shape: 'outline', size: 30, width: 80 });
const lens = mark('magnify', { ...box, source: { x: 300, y: 300, width: 25, height: 12 } });

test.each([
  ['straight arrow', arrow, { x: 0, y: 0, width: 100, height: 0 }],
  ['curved arrow with its bulge', curved, { x: 0, y: 0, width: 100, height: 12.5 }],
  ['stroke without points', mark('pen', { points: [] }), { x: 0, y: 0, width: 0, height: 0 }],
  ['badge', badge, { x: 40, y: 40, width: 20, height: 20 }],
  ['cursor', mark('cursor', { x: 9, y: 9 }), { x: 7, y: 7, width: 18, height: 26 }],
  ['outline marker without height', outline, { x: 5, y: 6, width: 80, height: 30 }],
  ['bubble with its tail', callout, { x: 10, y: 20, width: 100, height: 150 }],
  ['lens without its source', lens, box],
])('bounds: %s', (_, a, expected) => {
  expect(bounds(a)).toEqual(expected);
});

describe('touching a mark', () => {
  const ellipse = mark('ellipse', { ...box, x: 0, y: 0 });
  test.each([
    ['near an arrow', arrow, { x: 50, y: 9 }, true],
    ['past an arrow', arrow, { x: 50, y: 11 }, false],
    ['on a curve’s bulge', curved, { x: 50, y: 21 }, true],
    ['a dot is no stroke', mark('pen', { points: [5, 5] }), { x: 5, y: 5 }, false],
    ['corner of an ellipse’s box', ellipse, { x: 2, y: 2 }, false],
    ['inside of an unfilled ellipse', ellipse, { x: 50, y: 25 }, true],
    ['near a bubble’s tail', callout, { x: 70, y: 120 }, true],
    ['past a bubble’s tail', callout, { x: 70.5, y: 120 }, false],
  ])('%s', (_, a, p, hit) => {
    expect(hitTest(a, p)).toBe(hit);
  });

  test('the last in the list is on top', () => {
    const above = { ...badge, id: 'b' };
    expect(topmostAt([badge, above, arrow], { x: 50, y: 50 })).toBe(above);
    expect(topmostAt([badge, arrow], { x: 500, y: 500 })).toBeUndefined();
  });
});

test('moving takes every point along, but leaves a lens’s source', () => {
  expect(translate(arrow, 5, 7)).toMatchObject({ x1: 5, y1: 7, x2: 105, y2: 7 });
  expect(translate(pen, 5, 7)).toMatchObject({ points: [5, 7, 45, 7, 45, 37] });
  expect(translate(callout, 5, 7)).toMatchObject({ x: 15, y: 27, tailX: 65, tailY: 177 });
  expect(translate(lens, 5, 7)).toEqual({ ...lens, x: 15, y: 27 });
});

test.each([
  ['badge: centred square', badge, { x: 0, y: 0, width: 30, height: 50 }, { x: 15, y: 25, size: 30 }],
  ['badge: smallest', badge, { x: 0, y: 0, width: 4, height: 4 }, { size: 10 }],
  ['keys: by height', keys, { x: 0, y: 0, width: 10, height: 2 * 1.08 * 34 }, { x: 0, size: 68 }],
  ['keys: largest', keys, { x: 0, y: 0, width: 10, height: 9000 }, { size: 200 }],
  ['stroke', pen, { x: 10, y: 10, width: 80, height: 30 }, { points: [10, 10, 90, 10, 90, 40] }],
  ['level arrow', arrow, { x: 0, y: 5, width: 50, height: 9 }, { x1: 0, y1: 5, x2: 50, y2: 5 }],
  ['bubble: the tail stays', callout, { x: 10, y: 20, width: 50, height: 150 }, { width: 50, tailX: 60 }],
])('fitting into a box: %s', (_, a, next, expected) => {
  expect(setBounds(a, next)).toMatchObject(expected);
});

test('marks that lack their parts are empty and break nothing', () => {
  for (const kind of ANNOTATION_KINDS) {
    const bare = { kind, id: 'a' } as Annotation;
    expect(bounds(bare)).toEqual({ x: 0, y: 0, width: 0, height: 0 });
    expect(hitTest(bare, { x: 0, y: 0 })).toBe(false);
    expect(translate(bare, 1, 1)).toEqual(bare);
    expect(setBounds(bare, box)).toEqual(bare);
  }
});
