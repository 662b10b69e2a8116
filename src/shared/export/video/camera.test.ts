import { expect, test } from 'vitest';
import { cameraAt } from './camera';

const corner = { x: 0, y: 0.95, width: 0.05, height: 0.05 };
const at = (local: number, hotspot = corner) => cameraAt(local, 5.06, hotspot, true, 2, 2);

test.each([
  [0.5, 1],
  [1.3, Math.sqrt(1.8)],
  [2.1, 1.8],
  [3.3, 1.8],
  [4.66, 1],
])('after %f s the zoom is %f and no band opens at the edges', (local, zoom) => {
  const half = 0.5 / zoom;
  expect(at(local)).toMatchObject({
    zoom: expect.closeTo(zoom),
    cx: expect.closeTo(half),
    cy: expect.closeTo(1 - half),
  });
});

test('the camera stays put for a large hotspot', () => {
  expect(at(2.5, { x: 0.1, y: 0.1, width: 0.8, height: 0.8 }).zoom).toBe(1);
});
