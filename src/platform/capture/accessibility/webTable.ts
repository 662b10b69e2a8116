// What a table says about a control that stands alone in one of its cells.
import { ask, type Ref } from './bus';
import { extentsOf } from './extents';
import { controlTypeOf, FIELD_ROLES, ROLE, ROW_HEADERS } from './roles';
import { ancestorsOf, attributesOf, childCountOf, childrenOf, parentOf, roleOf, sameRef } from './tree';
import { controlsIn, firstOfRoles } from './webControls';
import { shownBlocks } from './webText';

const HIGHEST_CELL = 3;
const MOST_CELLS = 30;
const SAME_PLACE = 4;

/** Chromium does not tell a table as one that only lays out a page. */
export const isCell = async (ref: Ref) =>
  (await roleOf(ref)) === ROLE.tableCell || (await attributesOf(ref)).tag === 'td';

export async function cellAround(ref: Ref): Promise<Ref | null> {
  for await (const above of ancestorsOf(ref, HIGHEST_CELL))
    if (await isCell(above)) return (await isAloneIn(above, ref)) ? above : null;
  return null;
}

/** Buttons beside a field change its value. */
async function isAloneIn(cell: Ref, control: Ref): Promise<boolean> {
  if ((await controlsIn(cell)).length <= 1) return true;
  if (!FIELD_ROLES.includes(await roleOf(control))) return false;
  const [first, another] = await firstOfRoles(cell, FIELD_ROLES, 2);
  return !another || sameRef(first!, control);
}

/** Not one that stands above several columns, as the title of a form does. */
export async function columnHeaderOf(ref: Ref): Promise<Ref | null> {
  const cell = await cellAround(ref);
  if (!cell) return null;
  const [header] = await ask<Ref[]>(cell, 'TableCell.GetColumnHeaderCells').catch(() => []);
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
  // A row of headers says nothing of a box in it.
  const isBody = await Promise.all(
    cells.map(async (one) => ROW_HEADERS.includes(await roleOf(one)) || isCell(one)),
  );
  const index = cells.findIndex(([, path]) => path === cell[1]);
  return isBody.every(Boolean)
    ? { before: cells.slice(0, index), after: cells.slice(index + 1) }
    : { before: [], after: [] };
}

/** The cell that says what the field in the next one is. Of several fields in a row, their columns say more. */
export async function captionCellOf(field: Ref): Promise<Ref | null> {
  const { before, after } = await cellsBeside(field);
  const isPair = before.length === 1 && after.length === 0;
  const isCaptioned =
    isPair || (!(await columnHeaderOf(field)) && (await isAmongPairs(field, before, after)));
  return isCaptioned && (await isCaptionAlone(before.at(-1)!)) ? before.at(-1)! : null;
}

/** Whether a cell holds no control but links to help, which are no part of the caption. */
async function isCaptionAlone(cell: Ref): Promise<boolean> {
  const controls = await controlsIn(cell);
  if (controls.length === 0) return true;
  const [roles, [caption = ''], texts] = await Promise.all([
    Promise.all(controls.map(roleOf)),
    shownBlocks(cell),
    Promise.all(controls.map(shownBlocks)),
  ]);
  const isShown = texts.flat().some((text) => caption.includes(text));
  return !isShown && roles.every((role) => controlTypeOf(role) === 'Hyperlink');
}

/** Whether captions and fields take turns in a row. Before several alike stands what the whole row is about. */
async function isAmongPairs(field: Ref, before: readonly Ref[], after: readonly Ref[]): Promise<boolean> {
  const near = [before.at(-2), after[0], after[1]];
  const [fieldBefore, next, fieldAfter] = await Promise.all(
    near.map(async (cell) => (cell ? (await controlsIn(cell))[0] : undefined)),
  );
  const isCaptioned = before.length === 1 || (before.length % 2 === 1 && fieldBefore !== undefined);
  const isLast =
    !after[0] || (next ? (await roleOf(next)) !== (await roleOf(field)) : fieldAfter !== undefined);
  return isCaptioned && isLast;
}
