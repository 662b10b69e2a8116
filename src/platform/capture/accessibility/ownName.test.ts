import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { ownName } from './ownName';
import { RELATION, ROLE } from './roles';

const ref = (path: string): Ref => [':1.7', path];
const frame = vi.hoisted(() => ({ widths: [0], title: '' }));

vi.mock('./bus', () => {
  const isFrame = (path: string) => path === 'frame';
  const ask = async ([, path]: Ref, method: string) => {
    const answers = {
      GetRole: isFrame(path) ? ROLE.panel : ROLE.pushButton,
      GetExtents: [0, 0, frame.widths[Number(path)], 24],
      GetAttributes: {},
      GetChildren: isFrame(path) ? frame.widths.map((_, index) => ref(`${index}`)) : [],
      GetInterfaces: [],
      GetRelationSet: isFrame(path) ? [] : [[RELATION.labelledBy, [ref('frame')]]],
      Name: frame.title,
      Description: '',
      Parent: ref('frame'),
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
