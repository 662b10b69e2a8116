import { expect, it, vi } from 'vitest';
import { elementAt } from './element';
import { ROLE, rolesOf, STATE } from './roles';
import { type Parts, play, program, ROOT, ref } from './testProgram';
import { lastFocus } from './tree';

vi.mock('./bus', () => import('./testProgram'));

const [ENTRY = 0] = rolesOf('MenuItem');
const HIDDEN = [STATE.focusable];

/** The right-click menu that is open has the same actions as "Entries", but Qt does not list it. */
const PARTS: Parts = {
  window: { parent: ROOT, role: ROLE.window, name: 'Keys', bounds: [0, 0, 900, 600] },
  table: { parent: 'window', role: ROLE.table, bounds: [0, 30, 900, 570] },
  bar: { parent: 'window', role: ROLE.menuBar, bounds: [0, 0, 900, 30] },
  entries: { parent: 'bar', role: ENTRY, name: 'Entries', bounds: [0, 0, 80, 30] },
  menu: { parent: 'entries', role: ROLE.menu, bounds: [0, 0, 0, 0], states: HIDDEN },
  copy: { parent: 'menu', role: ENTRY, name: 'Copy', bounds: [0, 30, 200, 25], states: HIDDEN },
};

it.each([
  { focused: 'copy', found: { label: 'Copy', bounds: { x: 350, y: 320, width: 0, height: 0 } } },
  { focused: 'table', found: null },
])('names an entry of an unlisted menu when $focused has the keyboard', async ({ focused, found }) => {
  const popup = { x: 300, y: 300, width: 200, height: 100 };
  const window = play({ toolkit: 'Qt', parts: PARTS, window: { title: 'Keys', popup } });
  lastFocus.set(program.name, ref(focused));
  const element = await elementAt(window, { x: 350, y: 320 });
  if (found) expect(element).toMatchObject(found);
  else expect(element).toBeNull();
});
