import { expect, it, vi } from 'vitest';
import type { Ref } from '../bus';
import { extentsOf } from '../extents';
import { ROLE } from '../roles';

const ref = (path: string): Ref => [':1.7', path];

vi.mock('../../processes', () => ({ processName: () => 'soffice.bin' }));

/** A window with borders, whose tools are told as if it stood a little farther right. */
vi.mock('../bus', () => {
  const PLACES: Record<string, number[]> = {
    window: [-1, -2, 1502, 957],
    content: [0, 20, 1500, 930],
    frame: [9, 48, 1500, 903],
    tool: [13, 89, 207, 34],
  };
  const CHILDREN: Record<string, string> = { window: 'content', content: 'frame' };
  const ask = async ([, path]: Ref, method: string) => {
    const answers = {
      GetExtents: PLACES[path],
      GetRole: path === 'frame' ? ROLE.rootPane : ROLE.panel,
      GetAttributes: {},
      GetChildren: [ref(CHILDREN[path] ?? 'window')],
      Name: 'Plan.ods',
      Parent: ref('frame'),
      ToolkitName: 'gtk',
    };
    return answers[method.split('.')[1] as keyof typeof answers];
  };
  return { REGISTRY: 'registry', ask, read: ask, processOf: async () => process.pid };
});

it('moves what LibreOffice tells to where its window shows it', async () => {
  expect(await extentsOf(ref('tool'))).toEqual({ x: 4, y: 88, width: 207, height: 34 });
});
