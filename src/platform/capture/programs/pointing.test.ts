import { expect, it, vi } from 'vitest';
import type { Ref } from './bus';
import { controlAt } from './pointing';
import { bits, ROLE, STATE } from './roles';
import { lastFocus } from './tree';

const ROOT = '/org/a11y/atspi/accessible/root';

interface Part {
  above: string;
  role: number;
  /** From the top, over the whole width. */
  rows: [from: number, to: number];
  isUnlisted?: boolean;
  /** Where it says that it stands, if not there. */
  told?: string;
  isHidden?: boolean;
}

const program = vi.hoisted(() => ({ parts: {} as Record<string, Part> }));

const ref = (path: string): Ref => ['program', path];

vi.mock('./bus', () => {
  const ask = async ([, path]: Ref, method: string, _signature?: string, _x?: number, y = 0) => {
    const { parts } = program;
    const part = parts[path];
    const children = Object.keys(parts).filter(
      (one) => parts[one]!.above === path && !parts[one]!.isUnlisted,
    );
    const there = children.find((one) => y >= parts[one]!.rows[0] && y < parts[one]!.rows[1]);
    const answers: Record<string, unknown> = {
      GetRole: part?.role,
      GetExtents: part && [0, part.rows[0], 100, part.rows[1] - part.rows[0]],
      GetState: bits(part?.isHidden ? [] : [STATE.showing], 2),
      GetRelationSet: [],
      GetChildren: children.map(ref),
      GetAccessibleAtPoint: ref(there ?? '/org/a11y/atspi/null'),
      ChildCount: children.length,
      Parent: ref(part?.told ?? part?.above ?? '/org/a11y/atspi/null'),
      ToolkitName: 'Qt',
    };
    if (answers[method.split('.')[1]!] === undefined) throw new Error(`${method} is not known of ${path}`);
    return answers[method.split('.')[1]!];
  };
  return {
    REGISTRY: 'registry',
    ask,
    read: ask,
    askingOnce: (look: () => unknown) => look(),
    processOf: async () => process.pid,
  };
});

const PARTS: Record<string, Part> = {
  [ROOT]: { above: '/org/a11y/atspi/null', role: 75, rows: [0, 0] },
  window: { above: ROOT, role: 23, rows: [0, 100] },
  name: { above: 'window', role: ROLE.text, rows: [0, 20] },
  area: { above: 'window', role: ROLE.filler, rows: [20, 100] },
  cover: { above: 'area', role: ROLE.filler, rows: [20, 100] },
  form: { above: 'area', role: ROLE.filler, rows: [20, 100], isUnlisted: true },
  street: { above: 'form', role: ROLE.text, rows: [20, 50] },
  town: { above: 'form', role: ROLE.text, rows: [50, 80] },
  map: { above: 'form', role: ROLE.filler, rows: [80, 100], told: 'window' },
};

it.each([
  { focused: 'street', y: 60, found: 'town' },
  { focused: 'street', y: 30, found: 'street' },
  { focused: 'street', y: 90, found: 'map' },
  { focused: 'street', y: 10, found: 'name' },
  { focused: 'name', y: 60, found: 'cover' },
  { focused: 'street', y: 60, found: 'cover', isHidden: true },
])('finds $found at $y when $focused had the keyboard last', async ({ focused, y, found, isHidden }) => {
  program.parts = { ...PARTS, form: { ...PARTS.form!, isHidden } };
  lastFocus.set('program', ref(focused));
  const frame = { ref: ref('window'), placement: { scale: 1, x: 0, y: 0 } };
  expect(await controlAt(frame, { x: 50, y })).toEqual(ref(found));
});
