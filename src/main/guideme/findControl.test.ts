import type { Rect } from '@shared/geometry';
import { expect, it, vi } from 'vitest';
import type { NativeModule, PlacedText } from '../native';
import { findControl } from './findControl';

const rect = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });
const MONITOR = rect(1920, 0, 1920, 1080);
const WINDOW = rect(2000, 100, 800, 600);
/** One in each row of a list. They differ by a pixel, as browsers round their places. */
const BUTTONS = Array.from({ length: 12 }, (_, row) => ({
  bounds: rect(2500, 200 + 30 * row, 55 + (row % 2), 21),
}));

const step = (recorded: Rect) => ({
  target: { name: 'Delete', controlType: 'Button', app: 'chromium', isInBrowser: true },
  recordedSize: recorded,
  recordedPlace: recorded,
});

const LABELS = BUTTONS.map(({ bounds }) => ({ text: 'Delete', bounds }));

function desktop(texts: PlacedText[] = LABELS) {
  const window = { handle: 7, title: '', processName: 'chromium', bounds: WINDOW };
  return {
    findElements: vi.fn(async () => BUTTONS.map((button) => ({ ...button, window }))),
    monitorFromPoint: async () => ({ bounds: MONITOR }),
    elementFromPoint: async () => ({ label: 'Delete', controlType: 'Button', ...BUTTONS[3] }),
    placedTexts: async () => texts,
  } as unknown as NativeModule;
}

it.each([
  ['monitor', MONITOR, rect(580, 470, 55, 21), BUTTONS[9]],
  ['window', WINDOW, rect(500, 190, 55, 21), BUTTONS[3]],
  ['window that was larger', rect(0, 0, 900, 700), rect(500, 190, 55, 21), BUTTONS[3]],
  ['screenshot that is gone', null, rect(500, 190, 55, 21), BUTTONS[3]],
])('finds the recorded one of equal buttons by its place in the %s', async (_, size, recorded, expected) => {
  const native = desktop();
  const found = await findControl(native, step(recorded), async () => ({ size, lines: [] }), null);
  expect(found).toEqual(expected!.bounds);
  const program = { processName: 'chromium', isBrowser: true };
  expect(native.findElements).toHaveBeenCalledWith(
    'Delete',
    'Button',
    expect.any(Number),
    expect.any(Number),
    program,
  );
});

it('leads to no other row that has taken the place of the recorded one', async () => {
  const texts = BUTTONS.flatMap(({ bounds }, row) => [
    { text: `Row${row}`, bounds: { ...bounds, x: 2100 } },
    { text: 'Delete', bounds },
  ]);
  const find = (name: string, told = texts, last: Rect | null = BUTTONS[3]!.bounds) => {
    const word = { text: name, ...rect(100, 190, 55, 21) };
    const screenshot = { size: WINDOW, lines: [{ text: name, words: [word] }] };
    return findControl(desktop(told), step(rect(500, 190, 55, 21)), async () => screenshot, last);
  };
  expect(await find('Row5')).toEqual(BUTTONS[5]!.bounds);
  expect(await find('Gone')).toBeNull();
  // The program was too busy to tell.
  expect(await find('Row5', [], BUTTONS[5]!.bounds)).toEqual(BUTTONS[5]!.bounds);
  expect(await find('Row5', [], null)).toBeNull();
});
