import { expect, it } from 'vitest';
import { placementOf, toProgram, toScreen } from './placement';

const rect = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });

it.each([
  ['screen pixels', rect(100, 50, 600, 400), rect(100, 50, 602, 420), rect(110, 60, 80, 20)],
  ['its window’s corner', rect(0, 0, 600, 400), rect(100, 50, 600, 400), rect(10, 10, 80, 20)],
  ['screen pixels, in the corner', rect(0, 0, 600, 400), rect(-1, -20, 602, 425), rect(110, 60, 80, 20)],
  ['screen pixels, with a border', rect(0, 0, 600, 400), rect(4, 0, 592, 396), rect(110, 60, 80, 20)],
  ['larger units', rect(50, 25, 300, 200), rect(100, 50, 600, 400), rect(55, 30, 40, 10)],
  ['units of any size', rect(80, 40, 480, 320), rect(99, 30, 602, 421), rect(88, 48, 64, 16)],
])('finds a control of a program that counts in %s', (_, told, real, control) => {
  const placement = placementOf(told, real, true);
  const onScreen = rect(110, 60, 80, 20);
  expect(toScreen(placement, control)).toEqual(onScreen);
  expect(toProgram(placement, onScreen)).toEqual({ x: control.x, y: control.y });
});
