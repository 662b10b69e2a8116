// LibreOffice makes a new object of about 5 kB for every spreadsheet cell that is asked for, and never frees it.
import { unionRects } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import { matching } from '../matching';
import { centerOf, holds } from '../rects';
import type { Budget } from './budget';
import { ask, type Ref, read } from './bus';
import { busMap } from './busMaps';
import { extentsOf, extentsWithin } from './extents';
import { cellAt, crossingsIn } from './grid';
import { nameOf, parentOf } from './tree';

/** For the whole life of a program. After that, OCR alone reads its sheets. */
const MOST_CELLS = 15_000;
/** The AT-SPI bridge forgets such objects after 15 seconds. */
const CELL_KEPT_MS = 11_000;
/** Past the line between two cells. */
const BESIDE = 3;
const ADDRESS = /^([A-Z]{1,3})([1-9]\d{0,6})$/;

/** Whether anything is drawn in a rectangle of the program's coordinates. */
export type ShowsInk = (area: PhysicalRect) => Promise<boolean>;

interface View {
  key: string;
  at: number;
  crossings: PhysicalRect[];
  cells: Map<PhysicalRect, Ref>;
}

let lastView: View | null = null;
const askedByProgram = busMap<number>();
const sheetCells = new WeakSet<Ref>();

/** Such a child is known to be a showing cell without children, which spares three calls for each. */
export const isSheetCell = (child: Ref) => sheetCells.has(child);

function mayAsk([program]: Ref, cells: number): boolean {
  const asked = (askedByProgram.get(program) ?? 0) + cells;
  if (asked <= MOST_CELLS) askedByProgram.set(program, asked);
  return asked <= MOST_CELLS;
}

/**
 * The cells in view that show something. The lowest row comes first: the window's edge may cut its letters off, which
 * OCR then cannot read, and only the first secrets of a window are located.
 */
export async function filledCells(
  sheet: Ref,
  window: PhysicalRect,
  showsInk: ShowsInk,
  budget: Budget,
): Promise<Ref[]> {
  const view = await viewOf(sheet, window, budget);
  if (!view) return [];
  const inked = await matching(view.crossings, showsInk);
  const lowest = Math.max(...view.crossings.map(({ y }) => y));
  const filled = inked.toSorted((one, other) => Number(other.y === lowest) - Number(one.y === lowest));
  await budget.map(filled, async (crossing) => {
    const cell = !view.cells.has(crossing) && mayAsk(sheet, 1) && (await cellAt(sheet, crossing));
    if (!cell) return;
    sheetCells.add(cell);
    view.cells.set(crossing, cell);
  });
  return filled.map((crossing) => view.cells.get(crossing)).filter((cell) => cell !== undefined);
}

/** The last one is used again while the cell in the far corner is the same and stands where it stood. */
async function viewOf(sheet: Ref, window: PhysicalRect, budget: Budget): Promise<View | null> {
  if (!mayAsk(sheet, 1)) return null;
  const { x, y, width, height } = await extentsOf(sheet);
  const corner = await cellAt(sheet, { x: x + width - 4, y: y + height - 4 });
  const told = corner && (await Promise.all([nameOf(corner), extentsWithin(sheet, corner)]));
  const key = JSON.stringify([sheet, x, y, told]);
  const at = Date.now();
  if (corner && lastView?.key === key) {
    if (at - lastView.at >= CELL_KEPT_MS) lastView = { ...lastView, at, cells: new Map() };
    return lastView;
  }
  const crossings = await crossingsIn(sheet, window, budget);
  const lines = (axis: 'x' | 'y') => new Set(crossings.map((crossing) => crossing[axis])).size;
  if (!mayAsk(sheet, lines('x') + lines('y'))) askedByProgram.set(sheet[0], MOST_CELLS);
  lastView = { key, at, crossings, cells: new Map() };
  return lastView;
}

const MOST_CELLS_CROSSED = 12;

/** The room that a cell's text can take: it runs on over the empty cells beside its own. */
export async function roomFor(text: PhysicalRect, cell: Ref): Promise<PhysicalRect> {
  const sheet = await parentOf(cell);
  let room = await extentsOf(cell);
  const { y } = centerOf(room);
  for (const isLeft of [true, false]) {
    for (let crossed = 0; crossed < MOST_CELLS_CROSSED && mayAsk(sheet, 1); crossed++) {
      if (isLeft ? text.x >= room.x : text.x + text.width <= room.x + room.width) break;
      const beside = await cellAt(sheet, { x: isLeft ? room.x - BESIDE : room.x + room.width + BESIDE, y });
      if (!beside || (await read<number>(beside, 'Text.CharacterCount')) > 0) break;
      room = unionRects([room, await extentsOf(beside)]);
    }
  }
  return room;
}

export const isAddress = (name: string) => ADDRESS.test(name);

/** The cell with an address such as "B12", when it is in view. */
export async function cellInView(sheet: Ref, address: string): Promise<Ref | null> {
  const [, letters = '', row] = ADDRESS.exec(address) ?? [];
  const column = [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0);
  const cell = await ask<Ref>(sheet, 'Table.GetAccessibleAt', 'ii', Number(row) - 1, column - 1);
  const [name, bounds, shown] = await Promise.all([nameOf(cell), extentsOf(cell), extentsOf(sheet)]);
  return name === address && bounds.width > 0 && holds(shown, centerOf(bounds)) ? cell : null;
}
