import { beforeEach, expect, it, vi } from 'vitest';
import type { Ref } from '../bus';
import { elementAt } from '../element';
import { extentsOf } from '../extents';
import { labelOf } from '../label';
import { bits, RELATION, ROLE, rolesOf, STATE } from '../roles';

const ref = (path: string): Ref => [':1.7', path];
const ROOT = '/org/a11y/atspi/accessible/root';
const [BUTTON, ENTRY, DIALOG] = ['Button', 'ListItem', 'Window'].map((type) => rolesOf(type)[0]!) as [
  number,
  number,
  number,
];

interface Part {
  above: string;
  role: number;
  bounds?: number[];
  name?: string;
  text?: string;
  labelledBy?: string;
  isHidden?: boolean;
}

/** As GTK 4.18 tells a window that draws its own border. Its hit test knows nothing, and all counts as showing. */
const parts: Record<string, Part> = {
  window: { above: ROOT, role: ROLE.window, bounds: [-5, -5, 410, 310] },
  host: { above: 'window', role: ROLE.panel, bounds: [-5, -5, 400, 300] },
  content: { above: 'host', role: ROLE.panel, bounds: [-5, -5, 400, 300] },
  save: { above: 'content', role: BUTTON, bounds: [100, 100, 40, 30], name: 'Save' },
  copy: { above: 'content', role: BUTTON, bounds: [140, 100, 40, 30], name: 'Copy' },
  row: { above: 'content', role: ENTRY, bounds: [0, 0, 90, 30], name: 'GtkListBoxRow' },
  title: { above: 'row', role: ROLE.label, bounds: [0, 0, 60, 30], name: 'Opening hours' },
  number: { above: 'row', role: ROLE.label, bounds: [70, 0, 20, 30], name: '2' },
  padded: { above: 'content', role: ROLE.panel, bounds: [0, 300, 100, 130] },
  list: { above: 'padded', role: ROLE.list, bounds: [0, 300, 90, 120] },
  last: { above: 'list', role: ENTRY, bounds: [0, 360, 90, 30] },
  paper: { above: 'content', role: ROLE.panel, bounds: [0, 600, 300, 200], name: 'Dear Ada' },
  letter: { above: 'paper', role: ROLE.text, bounds: [0, 600, 300, 200], text: 'Dear Ada' },
  unopened: { above: 'content', role: ROLE.panel, bounds: [0, 0, 424_416_064, 22_062] },
  dialog: { above: 'host', role: DIALOG, bounds: [-5, -5, 400, 300], isHidden: true },
  test: { above: 'dialog', role: BUTTON, bounds: [90, 90, 100, 60], name: 'Test' },
};

vi.mock('../bus', () => {
  const ask = async ([program, path]: Ref, method: string) => {
    const part = parts[path];
    const children = Object.entries(parts)
      .filter(([, { above, isHidden }]) => above === path && !isHidden)
      .map(([name]) => ref(name));
    const answers = {
      GetRole: part?.role ?? 0,
      GetExtents: part?.bounds ?? [0, 40, 90, 30],
      Contains: false,
      GetAccessibleAtPoint: ['', '/org/a11y/atspi/null'],
      GetState: bits([STATE.showing, STATE.visible], 2),
      GetAttributes: {},
      GetInterfaces: [],
      GetRelationSet: part?.labelledBy ? [[RELATION.labelledBy, [ref(part.labelledBy)]]] : [],
      // It would take long to list so many.
      GetChildren: program === 'registry' ? [ref(ROOT)] : path === 'list' ? undefined : children,
      ChildCount: path === 'list' ? 1000 : children.length,
      Name: part?.name ?? '',
      Description: '',
      Parent: ref(part?.above ?? ROOT),
      ToolkitName: 'GTK',
      Version: '4.18.6',
      CharacterCount: part?.text?.length,
      GetText: part?.text,
    };
    const answer = answers[method.split('.')[1] as keyof typeof answers];
    if (answer === undefined) throw new Error('No such interface');
    return answer;
  };
  const askingOnce = (work: () => unknown) => work();
  return {
    REGISTRY: 'registry',
    ask,
    askAll: ask,
    read: ask,
    askingOnce,
    processOf: async () => process.pid,
  };
});

const bounds = { x: 100, y: 100, width: 410, height: 310 };
/** Its frame has no title. */
const window = { handle: 1, pid: process.pid, processName: '', title: 'Notes', bounds };

beforeEach(() => {
  parts.dialog!.isHidden = true;
});

it.each([
  ['a button beside another one', { x: 246, y: 225 }, false, 'Save'],
  ['an entry after the first of its texts', { x: 130, y: 120 }, false, 'Opening hours'],
  ['a button in a dialog that the window shows', { x: 230, y: 225 }, true, 'Test'],
  ['nothing beneath such a dialog', { x: 130, y: 120 }, true, ''],
])('names %s', async (_, point, hasDialog, label) => {
  parts.dialog!.isHidden = !hasDialog;
  expect((await elementAt(window, point))?.label ?? '').toBe(label);
});

it('names no document after what is written in it', async () => {
  expect(await labelOf(ref('letter'), 'Edit')).toBe('');
});

it('counts a page that has never been opened as empty', async () => {
  expect(await extentsOf(ref('unopened'))).toMatchObject({ width: 0, height: 0 });
});

it('finds an entry of a long list without asking for all of them', async () => {
  expect(await extentsOf(ref('last'))).toMatchObject({ x: 5, y: 365 });
});
