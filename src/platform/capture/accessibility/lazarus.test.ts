import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { labelOf } from './label';
import { RELATION, ROLE, STATE } from './roles';

const ref = (path: string): Ref => [':1.7', path];

/** A group box with one pane, which knows nothing of the field in it. */
vi.mock('./bus', () => {
  const ABOVE: Record<string, string> = { field: 'pane', pane: 'box', box: 'window' };
  const CHILDREN: Record<string, string[]> = { window: ['box'], box: ['pane'] };
  const ask = async ([, path]: Ref, method: string, _signature?: string, index = 0) => {
    const roles: Record<string, number> = {
      field: ROLE.text,
      pane: ROLE.layeredPane,
      box: ROLE.panel,
      window: ROLE.window,
    };
    const children = (CHILDREN[path] ?? []).map(ref);
    const answers = {
      GetRole: roles[path],
      GetExtents: path === 'field' ? [10, 40, 200, 24] : [0, 0, 400, 100],
      Contains: true,
      GetState: [(1 << STATE.showing) | (1 << STATE.visible), 0],
      GetAttributes: {},
      GetInterfaces: [],
      GetRelationSet: path === 'pane' ? [[RELATION.labelledBy, [ref('box')]]] : [],
      GetChildren: children,
      GetChildAtIndex: children[index],
      ChildCount: children.length,
      Name: ['box', 'pane'].includes(path) ? 'Files' : '',
      Description: '',
      Parent: ref(ABOVE[path] ?? '/org/a11y/atspi/null'),
      ToolkitName: 'Qt',
      Version: '5.15.15',
    };
    return answers[method.split('.')[1] as keyof typeof answers];
  };
  return {
    REGISTRY: 'registry',
    ask,
    read: ask,
    askingOnce: (run: () => unknown) => run(),
    processOf: async () => 1,
  };
});

it.each([
  ['pane', 'Pane'],
  ['field', 'Edit'],
])('does not name a %s after the group box whose controls Lazarus hides', async (path, controlType) => {
  expect(await labelOf(ref(path), controlType)).toBe('');
});
