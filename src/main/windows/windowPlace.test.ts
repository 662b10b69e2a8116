import type { DipRect } from '@shared/geometry';
import { expect, it } from 'vitest';
import { placeOnScreen } from './windowPlace';

const rect = (x: number, y: number, width: number, height: number) => ({ x, y, width, height }) as DipRect;
const laptop = { workArea: rect(0, 0, 1440, 900) };
const monitor = { workArea: rect(1440, 0, 2560, 1400) };

it.each([
  ['stays where it was', rect(1600, 50, 2000, 1200), [laptop, monitor], rect(1600, 50, 2000, 1200)],
  ['leaves a screen that is gone', rect(1600, 50, 2000, 1200), [laptop], { width: 1440, height: 900 }],
  ['comes back from below the edge', rect(100, 950, 1000, 700), [laptop], { width: 1000, height: 700 }],
  ['fits a screen that got smaller', rect(0, 20, 2000, 1200), [laptop], rect(0, 20, 1440, 900)],
])('a window %s', (_, saved, displays, place) => {
  expect(placeOnScreen(saved, displays)).toEqual(place);
});
