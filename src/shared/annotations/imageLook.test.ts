import { expect, test } from 'vitest';
import { frameBox, type ImageFrame, isPlainLook, lookFilter, noFrame, plainLook } from './imageLook';

const view = { x: 0, y: 0, width: 1000, height: 500 };
const small = { x: 40, y: 30, width: 300, height: 200 };

test.each<[string, typeof view, Partial<ImageFrame>, ReturnType<typeof frameBox>]>([
  ['no frame', view, {}, { outer: view, inner: view, bar: 0, radius: 0 }],
  [
    'background',
    view,
    { style: 'background' },
    { outer: { x: -50, y: -50, width: 1100, height: 600 }, inner: view, bar: 0, radius: 12 },
  ],
  [
    'window',
    view,
    { style: 'window' },
    { outer: { x: -50, y: -80, width: 1100, height: 630 }, inner: view, bar: 30, radius: 12 },
  ],
  [
    'border',
    view,
    { style: 'border' },
    { outer: { x: -4, y: -4, width: 1008, height: 508 }, inner: view, bar: 0, radius: 12 },
  ],
  [
    'smallest title bar, negative sizes as none',
    small,
    { style: 'window', padding: -5, radius: -1 },
    { outer: { x: 40, y: 12, width: 300, height: 218 }, inner: small, bar: 18, radius: 0 },
  ],
  [
    'thinnest border',
    small,
    { style: 'border', radius: 0 },
    { outer: { x: 38, y: 28, width: 304, height: 204 }, inner: small, bar: 0, radius: 0 },
  ],
])('room for a frame: %s', (_, area, frame, expected) => {
  expect(frameBox(area, { ...noFrame, ...frame })).toEqual(expected);
});

test('a look becomes saturation and one line for every colour channel', () => {
  expect(isPlainLook(undefined)).toBe(true);
  expect(isPlainLook({ ...plainLook, grayscale: true })).toBe(false);
  expect(lookFilter({ ...plainLook, saturation: 2, grayscale: true }).saturate).toBe(0);
  expect(lookFilter({ ...plainLook, brightness: 3, contrast: 0 })).toMatchObject({
    slope: 0,
    intercept: 0.5,
  });
  expect(lookFilter({ ...plainLook, brightness: 1.5, contrast: 2 })).toMatchObject({
    slope: 3,
    intercept: -0.5,
  });
});
