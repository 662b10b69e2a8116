import { expect, it, vi } from 'vitest';
import { RELATION, ROLE, rolesOf } from './roles';
import { type Part, play, ROOT, ref } from './testProgram';
import { wholeExtentsOf } from './wholeExtents';

vi.mock('./bus', () => import('./testProgram'));

const [edit, radio, group, cell] = ['Edit', 'RadioButton', 'Group', 'DataItem'].map(
  (type) => rolesOf(type)[0]!,
);

it.each([
  ['a field with an arrow', edit, [992, 87, 174, 36], group, [1166, 87, 36, 35], [992, 87, 210, 36], 'all'],
  ['a field with room on both sides', edit, [20, 5, 180, 20], group, [0, 0, 0, 0], [10, 0, 200, 30], 'input'],
  ['a field in a wider cell', edit, [1, 1, 118, 21], group, [0, 0, 0, 0], [0, 0, 152, 23], 'input', cell],
  ['a field with its caption', edit, [40, 0, 160, 20], ROLE.static, [0, 0, 30, 20], [0, 0, 200, 20], 'input'],
  [
    'a box under a button',
    radio,
    [171, 319, 13, 13],
    ROLE.static,
    [181, 324, 60, 16],
    [166, 316, 90, 32],
    'all',
  ],
  [
    'a box and its text',
    radio,
    [166, 375, 14, 14],
    ROLE.static,
    [188, 374, 26, 16],
    [166, 366, 48, 32],
    'input',
  ],
  [
    'a box that its text touches',
    radio,
    [166, 375, 14, 14],
    ROLE.static,
    [179, 374, 26, 16],
    [166, 366, 48, 32],
    'input',
  ],
  ['a box that is drawn', radio, [166, 375, 14, 14], group, [166, 375, 14, 14], [166, 366, 48, 32], 'input'],
] as const)(
  'knows the place of %s',
  async (_, role, input, besideRole, beside, all, expected, holder = group) => {
    const part = (parent: string, role: number, bounds: readonly number[]): Part => {
      return { parent, role, bounds: [...bounds] };
    };
    const parts = {
      page: part(ROOT, ROLE.documentWeb, [0, 0, 1600, 900]),
      all: part('page', role === radio ? ROLE.label : holder!, all),
      input: {
        ...part('all', role!, input),
        relations: [[RELATION.labelledBy, ['all']]] as [number, string[]][],
      },
      beside: part('all', besideRole!, beside),
    };
    play({ toolkit: 'Chromium', parts });
    const [x, y, width, height] = parts[expected].bounds!;
    expect(await wholeExtentsOf(ref('input'))).toEqual({ x, y, width, height });
  },
);
