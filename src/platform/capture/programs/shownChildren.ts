// Picks the children that may be on the screen, without listing a table of millions of cells.
import type { PhysicalRect } from '../../types';
import { intersect } from '../rects';
import type { Budget } from './budget';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { cellAt, crossingsIn } from './grid';
import { filledCells, type ShowsInk } from './sheet';
import { toolkitOf } from './toolkit';
import { childCountOf, childOf, childrenOf, FEWEST_SHEET_CELLS, hasInterface } from './tree';

/** Up to this many children are simply listed. */
const FEW = 120;
const MOST_ROWS = 400;
const BATCH = 20;
/** Headers, menus and dialogs stand first or last among their siblings, wherever they show. */
const AT_EACH_END = 8;

/** Which cells of large tables are wanted: none, those of lists, or those of spreadsheets too where they show ink. */
export type Cells = boolean | ShowsInk;

/** `view` is the window's rectangle. */
export async function shownChildren(
  parent: Ref,
  view: PhysicalRect,
  cells: Cells,
  budget: Budget,
): Promise<Ref[]> {
  const count = await budget.spend(() => childCountOf(parent));
  if (count === 0) return [];
  if (count <= FEW) return budget.spend(() => childrenOf(parent));
  if (count >= FEWEST_SHEET_CELLS) {
    return typeof cells === 'function' ? filledCells(parent, view, cells, budget) : [];
  }
  // The children of a web table are its rows; elsewhere they are cells that are made on demand.
  const isGrid =
    (await budget.spend(() => hasInterface(parent, 'Table'))) && !(await toolkitOf(parent)).hasPages;
  if (isGrid) return cells ? cellsIn(parent, view, budget) : [];
  return rowsIn(parent, count, view, budget);
}

async function cellsIn(table: Ref, view: PhysicalRect, budget: Budget): Promise<Ref[]> {
  const cells = await budget.map(await crossingsIn(table, view, budget), (corner) => cellAt(table, corner));
  return distinct(cells.filter((cell) => cell !== null));
}

/** Long lists run from top to bottom: a binary search finds the first entry in view. */
async function rowsIn(list: Ref, count: number, view: PhysicalRect, budget: Budget): Promise<Ref[]> {
  const child = (index: number) => childOf(list, index);
  const placed = async (index: number) => {
    const ref = await child(index);
    return { ref, bounds: await extentsOf(ref) };
  };
  const range = (from: number, length: number) =>
    Array.from({ length: Math.min(length, count - from) }, (_, offset) => from + offset);

  let first = 0;
  for (let end = count; first < end; ) {
    const middle = first + ((end - first) >> 1);
    const { bounds } = await budget.spend(() => placed(middle));
    // Browsers clip what is scrolled away to the edge of its viewport, so the upper half of the view counts.
    const isAbove =
      bounds.height <= 1 ? bounds.y < view.y + view.height / 2 : bounds.y + bounds.height <= view.y;
    if (isAbove) first = middle + 1;
    else end = middle;
  }
  const rows: Ref[] = [];
  for (let from = first; from < Math.min(count, first + MOST_ROWS); from += BATCH) {
    const batch = await budget.map(range(from, BATCH), placed);
    const seen = batch.filter(({ bounds }) => bounds.height > 1 && intersect(bounds, view));
    if (seen.length === 0) break;
    rows.push(...seen.map(({ ref }) => ref));
  }
  const [head, tail] = await Promise.all([
    budget.map(range(0, AT_EACH_END), child),
    budget.map(range(count - AT_EACH_END, AT_EACH_END), child),
  ]);
  return distinct([...head, ...rows, ...tail]);
}

const distinct = (refs: Ref[]) => [...new Map(refs.map((ref) => [ref[1], ref])).values()];
