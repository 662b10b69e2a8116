import { beforeEach, expect, it, vi } from 'vitest';
import type { DesktopWindow } from '../../screen/windows';
import { elementAt } from '../element';
import { extentsOf } from '../extents';
import { labelOf } from '../label';
import { ROLE, rolesOf } from '../roles';
import { type Parts, play, program, ROOT, ref } from '../testProgram';

vi.mock('../bus', () => import('../testProgram'));

const [ENTRY = 0] = rolesOf('ListItem');
const [DIALOG = 0] = rolesOf('Window');

/** As GTK 4.18 tells a window that draws its own border. */
const PARTS: Parts = {
  window: { parent: ROOT, role: ROLE.window, bounds: [-5, -5, 410, 310] },
  host: { parent: 'window', role: ROLE.panel, bounds: [-5, -5, 400, 300] },
  content: { parent: 'host', role: ROLE.panel, bounds: [-5, -5, 400, 300] },
  save: { parent: 'content', role: ROLE.pushButton, bounds: [100, 100, 40, 30], name: 'Save' },
  copy: { parent: 'content', role: ROLE.pushButton, bounds: [140, 100, 40, 30], name: 'Copy' },
  row: { parent: 'content', role: ENTRY, bounds: [0, 0, 90, 30], name: 'GtkListBoxRow' },
  title: { parent: 'row', role: ROLE.label, bounds: [0, 0, 60, 30], name: 'Opening hours' },
  number: { parent: 'row', role: ROLE.label, bounds: [70, 0, 20, 30], name: '2' },
  padded: { parent: 'content', role: ROLE.panel, bounds: [0, 300, 100, 130] },
  // It would take long to list so many.
  list: { parent: 'padded', role: ROLE.list, bounds: [0, 300, 90, 120], count: 1000 },
  last: { parent: 'list', role: ENTRY, bounds: [0, 360, 90, 30] },
  paper: { parent: 'content', role: ROLE.panel, bounds: [0, 600, 300, 200], name: 'Dear Ada' },
  letter: { parent: 'paper', role: ROLE.text, bounds: [0, 600, 300, 200], text: 'Dear Ada' },
  unopened: { parent: 'content', role: ROLE.panel, bounds: [0, 0, 424_416_064, 22_062] },
  dialog: { parent: 'host', role: DIALOG, bounds: [-5, -5, 400, 300] },
  test: { parent: 'dialog', role: ROLE.pushButton, bounds: [90, 90, 100, 60], name: 'Test' },
};

let window: DesktopWindow;

beforeEach(() => {
  const place = { title: 'Notes', bounds: { x: 100, y: 100, width: 410, height: 310 } };
  window = play({ toolkit: 'GTK', version: '4.18.6', parts: { ...PARTS }, window: place });
});

it.each([
  ['a button beside another one', { x: 246, y: 225 }, false, 'Save'],
  ['an entry after the first of its texts', { x: 130, y: 120 }, false, 'Opening hours'],
  ['a button in a dialog that the window shows', { x: 230, y: 225 }, true, 'Test'],
  ['nothing beneath such a dialog', { x: 130, y: 120 }, true, ''],
])('names %s', async (_, point, hasDialog, label) => {
  if (!hasDialog) delete program.parts.dialog;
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
