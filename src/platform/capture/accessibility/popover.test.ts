import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { placementOfField } from './popover';

const ref = (path: string): Ref => [':1.7', path];
const NOTHING = ref('/org/a11y/atspi/null');

const program = vi.hoisted(() => ({
  parents: { find: 'content', content: 'popover', popover: 'window', town: 'window' } as Record<
    string,
    string
  >,
  size: [0, 0],
}));

vi.mock('../programs/bus', () => {
  const ask = async ([, path]: Ref, method: string) =>
    ({
      'Accessible.Parent': program.parents[path] ? ref(program.parents[path]) : NOTHING,
      'Component.GetLayer': path === 'popover' ? 5 : 3,
      'Application.ToolkitName': 'GTK',
      'Application.Version': '4.8.3',
      'Component.GetExtents': [30, 40, ...program.size],
    })[method];
  return { REGISTRY: 'registry', ask, read: ask, processOf: async () => 1 };
});

const POPUPS = [
  { x: 500, y: 600, width: 90, height: 20 },
  { x: 246, y: 204, width: 313, height: 226 },
];

it.each([
  ['in an open popover', 'find', [313, 226], { scale: 1, x: 216, y: 164 }],
  ['in a popover that is still opening', 'find', [0, 0], 'unknown'],
  ['in a popover that changes its size', 'find', [313, 410], 'unknown'],
  ['in the window itself', 'town', [313, 226], null],
])('knows where a field of GTK 4 stands: %s', async (_, field, size, expected) => {
  program.size = size;
  expect(await placementOfField(ref(field), POPUPS, 1)).toEqual(expected);
});
