import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { chosenEntryAt } from './gtk2Menu';

const ref = (path: string): Ref => [':1.7', path];
const CHOSEN: Record<string, string> = { bar: 'Colors', Colors: 'Auto', Auto: 'Equalize' };
const PLACES: Record<string, number[]> = {
  Colors: [100, 0, 60, 20],
  Auto: [100, 20, 200, 20],
  Equalize: [300, 20, 200, 20],
};

vi.mock('../programs/bus', () => {
  const ask = async ([, path]: Ref, method: string) =>
    ({
      'Selection.GetSelectedChild': ref(CHOSEN[path] ?? '/org/a11y/atspi/null'),
      'Application.ToolkitName': 'GAIL',
      'Component.GetExtents': PLACES[path],
    })[method];
  return { REGISTRY: 'registry', ask, read: ask, processOf: async () => 1 };
});

it.each([
  ['Colors', { x: 110, y: 10 }],
  ['Auto', { x: 110, y: 30 }],
  ['Equalize', { x: 310, y: 30 }],
  [undefined, { x: 110, y: 90 }],
])('finds the entry “%s” in the open menus of GTK 2', async (entry, point) => {
  expect((await chosenEntryAt(ref('bar'), point))?.[1]).toBe(entry);
});
