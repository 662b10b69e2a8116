import type { PhysicalRect } from '@shared/geometry';
import { expect, it, vi } from 'vitest';
import type { NativeModule } from '../native';
import { findControl } from './findControl';

const rect = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });
const MONITOR = rect(1920, 0, 1920, 1080);
const WINDOW = rect(2000, 100, 800, 600);
/** One in each row of a list. They differ by a pixel, as browsers round their places. */
const BUTTONS = Array.from({ length: 12 }, (_, row) => ({
  bounds: rect(2500, 200 + 30 * row, 55 + (row % 2), 21),
}));

it.each([
  ['monitor', MONITOR, rect(580, 470, 55, 21), BUTTONS[9]],
  ['window', WINDOW, rect(500, 190, 55, 21), BUTTONS[3]],
  ['window that was larger', rect(0, 0, 900, 700), rect(500, 190, 55, 21), BUTTONS[3]],
  ['screenshot that is gone', null, rect(500, 190, 55, 21), BUTTONS[3]],
])(
  'finds the recorded one of equal buttons by its place in the %s',
  async (_, picture, recorded, expected) => {
    const findElements = vi.fn(async () => BUTTONS);
    const native = {
      findElements,
      monitorFromPoint: async () => ({ bounds: MONITOR }),
      windowFromPoint: async () => ({ bounds: WINDOW }),
    } as unknown as NativeModule;
    const target = { name: 'Delete', controlType: 'Button', app: 'chromium', isInBrowser: true };
    const step = { target, recordedSize: recorded, recordedPlace: recorded };
    const found: PhysicalRect | null = await findControl(native, step, async () => picture, null);
    expect(found).toEqual(expected!.bounds);
    const program = { processName: 'chromium', isBrowser: true };
    expect(findElements).toHaveBeenCalledWith(
      'Delete',
      'Button',
      expect.any(Number),
      expect.any(Number),
      program,
    );
  },
);
