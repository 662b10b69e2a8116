// What a table says about a control that stands alone in one of its cells.
import { ask, type Ref } from './bus';
import { extentsOf } from './extents';
import { FIELD_ROLES, ROLE, ROW_HEADERS } from './roles';
import { childCountOf, childrenOf, isNothing, parentOf, roleOf } from './tree';
import { visibleControls } from './visibleControls';
import { controlsIn } from './webControls';

const HIGHEST_CELL = 3;
const MOST_CELLS = 30;
const SAME_PLACE = 4;
const SEARCH_MS = 200;

async function cellAround(ref: Ref): Promise<Ref | null> {
  let above = ref;
  for (let step = 0; step < HIGHEST_CELL; step++) {
    above = await parentOf(above);
    if (isNothing(above)) return null;
    if ((await roleOf(above)) === ROLE.tableCell) return (await isAloneIn(above, ref)) ? above : null;
  }
  return null;
}

/** Buttons beside a field change its value. */
async function isAloneIn(cell: Ref, control: Ref): Promise<boolean> {
  if ((await controlsIn(cell)).length <= 1) return true;
  if (!FIELD_ROLES.includes(await roleOf(control))) return false;
  return (await visibleControls(cell, { roles: FIELD_ROLES, limit: 2, timeoutMs: SEARCH_MS })).length === 1;
}

/** Not one that stands above several columns, as the title of a form does. */
export async function columnHeaderOf(ref: Ref): Promise<Ref | null> {
  const cell = await cellAround(ref);
  if (!cell) return null;
  const [header] = await ask<Ref[]>(cell, 'TableCell.GetColumnHeaderCells');
  if (!header) return null;
  const [own, above] = await Promise.all([cell, header].map(extentsOf));
  return Math.abs(own!.width - above!.width) <= SAME_PLACE ? header : null;
}

/** The cells that follow in its row, and those that come before. */
export async function cellsBeside(ref: Ref): Promise<{ before: Ref[]; after: Ref[] }> {
  const cell = await cellAround(ref);
  const row = cell && (await parentOf(cell));
  if (!row || (await childCountOf(row)) > MOST_CELLS) return { before: [], after: [] };
  const cells = await childrenOf(row);
  const roles = await Promise.all(cells.map(roleOf));
  // A row of headers says nothing of a box in it.
  const isBody = roles.every((role) => role === ROLE.tableCell || ROW_HEADERS.includes(role));
  const index = cells.findIndex(([, path]) => path === cell[1]);
  return isBody
    ? { before: cells.slice(0, index), after: cells.slice(index + 1) }
    : { before: [], after: [] };
}
