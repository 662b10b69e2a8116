// Finds the controls within a part of a web page.
import type { Ref } from './bus';
import { CELL_ROLES, INTERACTIVE_ROLES, isTextField, ROW_HEADERS } from './roles';
import { childCountOf, childrenOf, ofRoles, roleOf, statesOf } from './tree';
import { visibleControls, type Wanted } from './visibleControls';

/** Captions also stand in cells and lists, and in the first cell of a row. */
const CONTROLS = INTERACTIVE_ROLES.filter(
  (role) => !CELL_ROLES.includes(role) && !ROW_HEADERS.includes(role),
);
const MOST_CHILDREN = 5;
const SEARCH_MS = 200;

/** The first ones of these kinds in a part of a page, in reading order. */
export const firstOfRoles = (part: Ref, roles: readonly number[], limit = 1, fits?: Wanted['fits']) =>
  visibleControls(part, { roles, limit, fits, timeoutMs: SEARCH_MS });

/** At most two. Pages hide the box of a switch behind a picture of their own. */
export async function controlsIn(ref: Ref): Promise<Ref[]> {
  const [role, states] = await Promise.all([roleOf(ref), statesOf(ref)]);
  if (CONTROLS.includes(role) || isTextField(states)) return [ref];
  const shown = await visibleControls(ref, { roles: CONTROLS, cells: false, limit: 2, timeoutMs: SEARCH_MS });
  if (shown.length > 0 || (await childCountOf(ref)) > MOST_CHILDREN) return shown;
  return (await ofRoles(await childrenOf(ref), CONTROLS)).slice(0, 2);
}
