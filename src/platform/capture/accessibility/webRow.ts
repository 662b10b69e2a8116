// Rows of tables that pages build of plain parts. Browsers leave out the empty cells, and Firefox what frames each row.
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { ROLE } from './roles';
import { ancestorsOf, parentOf, roleOf } from './tree';
import type { Side } from './webCaptionPlace';
import { controlsIn } from './webControls';
import { neighboursOf } from './webNeighbours';
import { shownBlocks } from './webText';

/** Of a word, a date or an amount, unlike a picture or "1." before a caption. */
const CONTENT = /\p{L}|\d\D\d/u;
/** Of the cells in a row that can be changed. */
const BORDERS = 2;
/** Before a caption there may be a picture and a number. */
const MOST_BEFORE_CAPTION = 2;
const HIGHEST_CELL = 3;
const AMOUNT = /^\P{L}*\d\D\d\P{L}*$/u;

/** The cells on one side of another one, the nearest first. They are all as high, unlike a caption and its field. */
async function cellsBeside(cell: Ref, side: Side): Promise<Ref[]> {
  const [own, shown] = await Promise.all([extentsOf(cell), neighboursOf(cell, side)]);
  const isInRow = ({ y, height }: typeof own) =>
    Math.abs(y - own.y) <= BORDERS && Math.abs(height - own.height) <= BORDERS;
  return shown.filter(({ place }) => isInRow(place)).map(({ child }) => child);
}

const textsIn = async (cells: readonly Ref[]) => (await Promise.all(cells.map(shownBlocks))).flat();

/** Whether the text before the cell of a field is not its caption but a further one of the row, which is about the first. */
export async function isAfterFurtherCell(field: Ref): Promise<boolean> {
  const [, further, ...first] = await cellsBeside(field, 'before');
  if (!further || (await controlsIn(further)).length > 0) return false;
  if (first.length >= MOST_BEFORE_CAPTION) return true;
  return (await textsIn([further, ...first])).some((text) => CONTENT.test(text));
}

/** The outermost part that is only as wide as this one. */
async function cellAround(part: Ref): Promise<Ref> {
  const { width } = await extentsOf(part);
  let cell = part;
  for await (const above of ancestorsOf(part, HIGHEST_CELL)) {
    if ((await extentsOf(above)).width > width + BORDERS) break;
    cell = above;
  }
  return cell;
}

/** Whether a text is an amount or a date in a row about something else, unlike one of several to choose from. */
export async function isAmountInRow(part: Ref, text: string): Promise<boolean> {
  if (!AMOUNT.test(text)) return false;
  const cell = await cellAround((await roleOf(part)) === ROLE.static ? await parentOf(part) : part);
  const [before, after] = await Promise.all([cellsBeside(cell, 'before'), cellsBeside(cell, 'after')]);
  return (await textsIn([...before, ...after])).some((other) => /\p{L}/u.test(other));
}
