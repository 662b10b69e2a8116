import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { ownName } from './ownName';
import { RELATION, ROLE } from './roles';

const ref = (path: string): Ref => [':1.7', path];
const COMBO_BOX = 11;
const frame = vi.hoisted(() => ({ widths: [0], title: '' }));

/** A frame with buttons, or with a switch around a drop-down. */
vi.mock('../programs/bus', () => {
  const ask = async ([, path]: Ref, method: string) => {
    const roles: Record<string, number> = { frame: ROLE.panel, tray: ROLE.checkBox, Normal: COMBO_BOX };
    const children: Record<string, Ref[]> = {
      frame: frame.widths.map((_, index) => ref(`${index}`)),
      tray: [ref('Normal')],
    };
    const around = ref(path === 'Normal' ? 'tray' : 'frame');
    const answers = {
      GetRole: roles[path] ?? ROLE.pushButton,
      GetExtents: [0, 0, frame.widths[Number(path)] ?? 400, 24],
      GetAttributes: {},
      GetChildren: children[path] ?? [],
      GetInterfaces: [],
      GetRelationSet: path === 'frame' ? [] : [[RELATION.labelledBy, [around]]],
      Name: path === 'Normal' ? path : frame.title,
      Description: path === 'tray' ? 'Minimizes the window' : '',
      Parent: around,
      ToolkitName: 'Qt',
    };
    return answers[method.split('.')[1] as keyof typeof answers];
  };
  return { REGISTRY: 'registry', ask, read: ask, processOf: async () => process.pid };
});

it.each([
  ['Save', [196], 'Save'],
  ['Save', [196, 28], 'Save'],
  ['Save', [28, 196], ''],
  ['Colours', [128, 128], ''],
])('in the frame “%s”, names the first of Qt buttons of widths %j “%s”', async (title, widths, name) => {
  Object.assign(frame, { title, widths });
  expect(await ownName(ref('0'))).toBe(name);
});

it('names no frame after the value of a drop-down in it', async () => {
  frame.title = 'Desktop';
  expect(await ownName(ref('tray'))).toBe('');
});

it('reads only the beginning of a name of thousands of signs', async () => {
  frame.title = `${'⌘'.repeat(4000)} and more`;
  expect(await ownName(ref('frame'))).toBe('⌘');
});
