import { expect, test } from 'vitest';
import { distanceToSegment, simplifyPoints } from './annotations/polyline';
import { rectContains, rectFromPoints, rectsIntersect, unionRects } from './rects';

const a = { x: 0, y: 0, width: 10, height: 10 };

test('areas', () => {
  expect(rectFromPoints({ x: 9, y: 1 }, { x: 2, y: 5 })).toEqual({ x: 2, y: 1, width: 7, height: 4 });
  expect(unionRects([])).toBeNull();
  expect(unionRects([a, { x: -5, y: 20, width: 1, height: 1 }])).toEqual({
    x: -5,
    y: 0,
    width: 15,
    height: 21,
  });
  expect(rectsIntersect(a, { ...a, x: 10 })).toBe(false);
  expect(rectsIntersect(a, { ...a, x: 9 })).toBe(true);
  expect(rectContains(a, { x: 10, y: 5 })).toBe(true);
  expect(rectContains(a, { x: 12, y: 5 }, 1)).toBe(false);
});

test('lines through points', () => {
  expect(distanceToSegment({ x: 13, y: 4 }, { x: 0, y: 0 }, { x: 10, y: 0 })).toBe(5);
  expect(distanceToSegment({ x: 3, y: 4 }, { x: 0, y: 0 }, { x: 0, y: 0 })).toBe(5);
  expect(simplifyPoints([0, 0, 1, 0, 3, 0, 3.5, 0])).toEqual([0, 0, 3, 0, 3.5, 0]);
});
