import { expect, it, vi } from 'vitest';
import { closedDropDownOf, controlAt } from './pointing';
import { ROLE, rolesOf, STATE } from './roles';
import { type Parts, play, program, ROOT, ref } from './testProgram';
import { lastFocus } from './tree';

vi.mock('./bus', () => import('./testProgram'));

/** Qt does not list the form, which lies over the cover: only its own parts lead to it. */
const PARTS: Parts = {
  window: { parent: ROOT, role: ROLE.window, bounds: [0, 0, 100, 100] },
  name: { parent: 'window', role: ROLE.text, bounds: [0, 0, 100, 20] },
  area: { parent: 'window', role: ROLE.filler, bounds: [0, 20, 100, 80] },
  cover: { parent: 'area', role: ROLE.filler, bounds: [0, 20, 100, 80] },
  form: { parent: 'area', listedBy: '', role: ROLE.filler, bounds: [0, 20, 100, 80] },
  street: { parent: 'form', role: ROLE.text, bounds: [0, 20, 100, 30] },
  town: { parent: 'form', role: ROLE.text, bounds: [0, 50, 100, 30] },
  map: { parent: 'window', listedBy: 'form', role: ROLE.filler, bounds: [0, 80, 100, 20] },
};

it.each([
  { focused: 'street', y: 60, found: 'town' },
  { focused: 'street', y: 30, found: 'street' },
  { focused: 'street', y: 90, found: 'map' },
  { focused: 'street', y: 10, found: 'name' },
  { focused: 'name', y: 60, found: 'cover' },
  { focused: 'street', y: 60, found: 'cover', states: [STATE.visible] },
])('finds $found at $y when $focused had the keyboard last', async ({ focused, y, found, states }) => {
  play({ toolkit: 'Qt', parts: { ...PARTS, form: { ...PARTS.form!, states } } });
  lastFocus.set(program.name, ref(focused));
  const frame = { ref: ref('window'), placement: { scale: 1, x: 0, y: 0 } };
  expect(await controlAt(frame, { x: 50, y })).toEqual(ref(found));
});

it.each([
  ['open in GTK 3, over itself', [947, 122, 452, 34], [947, 94, 452, 124], false, false],
  ['open in Chromium, which leaves its list no place', [71, 106, 86, 19], [71, 106, 86, 10], true, false],
  ['closed in Chromium', [71, 106, 86, 19], [71, 106, 86, 10], false, true],
  ['closed in Firefox', [973, 687, 99, 23], [973, 687, 99, 23], false, true],
])('knows whether a drop-down is closed: %s', async (_, bounds, list, isExpanded, isClosed) => {
  const usual = [STATE.showing, STATE.visible];
  const parts: Parts = {
    country: {
      parent: ROOT,
      role: rolesOf('ComboBox')[0]!,
      bounds,
      states: isExpanded ? [...usual, STATE.expanded] : usual,
    },
    list: { parent: 'country', role: ROLE.menu, bounds: list },
    chosen: { parent: 'list', role: rolesOf('MenuItem')[0]!, bounds: list },
  };
  play({ parts });
  expect(await closedDropDownOf(ref('chosen'))).toEqual(isClosed ? ref('country') : null);
});
