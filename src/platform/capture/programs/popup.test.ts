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

/** As Firefox tells of its own panels, which have no frame. */
const BROWSER: Parts = {
  window: { parent: ROOT, role: ROLE.window, bounds: [0, 0, 900, 600] },
  tabs: { parent: 'window', role: ROLE.panel, bounds: [0, 0, 900, 40] },
  page: { parent: 'window', role: ROLE.documentWeb, bounds: [0, 40, 900, 560] },
  next: { parent: 'page', role: ROLE.pushButton, name: 'Next', bounds: [210, 110, 80, 30] },
  panel: { parent: 'window', role: ROLE.panel, bounds: [200, 50, 300, 200] },
  notNow: { parent: 'panel', role: ROLE.pushButton, name: 'Not now', bounds: [210, 110, 80, 30] },
};

const PANEL = { x: 200, y: 50, width: 300, height: 200 };

it.each([
  ['the button of a panel in the window', {}, 'Not now'],
  ['the button of a panel in a toolbar', { parent: 'tabs' }, 'Not now'],
  ['nothing of a closed panel', { states: [STATE.visible] }, undefined],
  ['nothing of a panel elsewhere', { bounds: [500, 50, 300, 200] }, undefined],
])('finds %s, and never what lies beneath', async (_, panel, label) => {
  const parts = { ...BROWSER, panel: { ...BROWSER.panel!, ...panel } };
  const window = play({ toolkit: 'Gecko', parts, window: { popup: PANEL } });
  expect((await elementAt(window, { x: 250, y: 125 }))?.label).toBe(label);
});

it('tells entries in the same row of a menu apart', async () => {
  const entry = { parent: 'panel', role: ENTRY };
  const parts = {
    ...BROWSER,
    panel: { ...BROWSER.panel!, role: ROLE.menu },
    back: { ...entry, name: 'Back', bounds: [200, 50, 40, 30] },
    reload: { ...entry, name: 'Reload', bounds: [240, 50, 40, 30] },
  };
  const window = play({ toolkit: 'Gecko', parts, window: { popup: PANEL } });
  expect(await elementAt(window, { x: 260, y: 65 })).toMatchObject({ label: 'Reload' });
});

/** As Qt 5 tells of a drop-down: never that it is open, and its entries wider than the list. */
const SETTINGS: Parts = {
  window: { parent: ROOT, role: ROLE.window, bounds: [0, 0, 900, 700] },
  language: { parent: 'window', role: rolesOf('ComboBox')[0]!, name: 'German', bounds: [410, 533, 204, 31] },
  languages: { parent: 'language', role: ROLE.list, bounds: [0, 0, 0, 0] },
  german: { parent: 'languages', role: rolesOf('ListItem')[0]!, name: 'German', bounds: [0, 600, 673, 25] },
  style: { parent: 'window', role: rolesOf('ComboBox')[0]!, name: 'Icon only', bounds: [410, 570, 204, 31] },
  styles: { parent: 'style', role: ROLE.list, bounds: [414, 574, 196, 50] },
  icon: { parent: 'styles', role: rolesOf('ListItem')[0]!, name: 'Icon only', bounds: [414, 574, 229, 25] },
  text: { parent: 'styles', role: rolesOf('ListItem')[0]!, name: 'Text only', bounds: [414, 599, 229, 25] },
};

it.each([
  ['names an entry of an open drop-down', '', {}, 'Text only'],
  ['names an entry of the drop-down that has the keyboard', 'icon', {}, 'Text only'],
  ['leaves out a list that lies beneath the popup', 'icon', { parent: 'window' }, undefined],
  ['leaves out a drop-down whose list is elsewhere', 'icon', { bounds: [414, 300, 196, 50] }, undefined],
])('%s where Qt 5 does not say what is open', async (_, focused, styles, label) => {
  const popup = { x: 410, y: 570, width: 204, height: 58 };
  const parts = { ...SETTINGS, styles: { ...SETTINGS.styles!, ...styles } };
  const window = play({ toolkit: 'Qt', parts, window: { popup } });
  if (focused) lastFocus.set(program.name, ref(focused));
  const element = await elementAt(window, { x: 450, y: 610 });
  expect(element?.label).toBe(label);
  // It ends with the popup.
  if (element) expect(element.bounds).toEqual({ x: 414, y: 599, width: 200, height: 25 });
});

/** As Chromium tells of a drop-down whose list has just closed. */
const ORDER: Parts = {
  window: { parent: ROOT, role: ROLE.window, bounds: [0, 0, 900, 600] },
  page: { parent: 'window', role: ROLE.documentWeb, bounds: [0, 0, 900, 600] },
  colour: { parent: 'page', role: rolesOf('ComboBox')[0]!, name: 'Colour', bounds: [156, 137, 62, 19] },
  colours: { parent: 'colour', role: ROLE.menu, bounds: [156, 137, 62, 10], states: HIDDEN },
  red: { parent: 'colours', role: ENTRY, name: 'Red', bounds: [156, 137, 62, 10], states: HIDDEN },
  blue: {
    parent: 'colours',
    role: ENTRY,
    name: 'Blue',
    bounds: [156, 137, 62, 10],
    states: [STATE.focusable, STATE.selected],
  },
};

it.each([
  ['a list below the field', 'colour', { x: 156, y: 156, width: 61, height: 122 }, 'Blue'],
  ['a list above the field', 'colour', { x: 156, y: 15, width: 61, height: 122 }, 'Blue'],
  ['nothing in a menu elsewhere', 'colour', { x: 180, y: 180, width: 200, height: 300 }, undefined],
  ['nothing of a field that was not used', '', { x: 156, y: 156, width: 61, height: 122 }, undefined],
])('names what was chosen once the list has closed: %s', async (_, focused, popup, label) => {
  const window = play({ toolkit: 'Chromium', parts: ORDER, focused, window: { popup } });
  const element = await elementAt(window, { x: popup.x + 20, y: popup.y + 60 });
  expect(element?.label).toBe(label);
  // The place of the entry is not known any more.
  if (element) expect(element.bounds).toMatchObject({ width: 0, height: 0 });
});
