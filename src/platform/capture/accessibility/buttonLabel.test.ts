import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { tooltipOfTool } from './buttonLabel';
import { ROLE } from './roles';

const button: Ref = [':1.7', 'button'];
const told = vi.hoisted(() => ({ name: '', tooltip: '' }));

vi.mock('../programs/bus', () => {
  const ask = async ([program, path]: Ref, method: string) => {
    const answers = {
      GetRole: path === 'button' ? ROLE.pushButton : ROLE.filler,
      GetExtents: [0, 0, 24, 24],
      GetAttributes: {},
      Name: told.name,
      Description: told.tooltip,
      Parent: [program, 'window'],
      ToolkitName: 'Qt',
    };
    return answers[method.split('.')[1] as keyof typeof answers];
  };
  return { REGISTRY: 'registry', ask, read: ask, processOf: async () => process.pid };
});

it.each([
  ['+100', 'Quick Open', 'Quick Open'],
  ['7', 'Seven', ''],
  ['Close', 'Closes the dock widget', ''],
])('names a small button told as “%s”, with the tooltip “%s”, “%s”', async (name, tooltip, label) => {
  Object.assign(told, { name, tooltip });
  expect(await tooltipOfTool(button)).toBe(label);
});
