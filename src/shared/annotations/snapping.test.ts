import { expect, test } from 'vitest';
import { snap, snapAngle } from './snapping';

const moving = { x: 103, y: 50, width: 40, height: 20 };

test('a box snaps to its nearest neighbour line, each axis on its own', () => {
  const image = { x: 0, y: 0, width: 1000, height: 800 };
  const near = { x: 99, y: 300, width: 1, height: 10 };
  const nearer = { x: 145, y: 500, width: 10, height: 10 };
  expect(snap(moving, [image, near, nearer], 6)).toEqual({ dx: 2, dy: 0, guides: [{ x: 145 }] });
  expect(snap(moving, [image, near], 2)).toEqual({ dx: 0, dy: 0, guides: [] });
  expect(snap(moving, [], 6)).toEqual({ dx: 0, dy: 0, guides: [] });
});

test('of two lines equally near the earlier neighbour’s wins', () => {
  const left = { x: 90, y: 300, width: 10, height: 10 };
  const right = { x: 146, y: 300, width: 10, height: 10 };
  expect(snap(moving, [right, left], 6).guides).toEqual([{ x: 146 }]);
  expect(snap(moving, [left, right], 6).guides).toEqual([{ x: 100 }]);
});

test('an almost level line becomes level and keeps its length', () => {
  const end = snapAngle({ x: 5, y: 5 }, { x: 15, y: 9 });
  expect(end.x).toBeCloseTo(5 + Math.sqrt(116));
  expect(end.y).toBe(5);
});
