import type { PhysicalPoint, PhysicalRect } from '../../types';
import { centerOf, holds, inset } from '../rects';
import { ask, type Ref } from './bus';
import { extentsOf, isShown } from './extents';
import { cellAt } from './grid';
import { isMeasure } from './names';
import { ownName } from './ownName';
import { PADDING } from './pointing';
import { controlTypeOf, ROLE } from './roles';
import { firstTextIn } from './rowLabel';
import {
  ancestorsOf,
  childCountOf,
  childrenOf,
  indexOf,
  isLibreOffice,
  isNothing,
  nameOf,
  parentOf,
  roleOf,
} from './tree';

const TABLE_ABOVE = 2;
const MOST_COLUMNS = 50;

/** Says nothing of what is set in a list of names and values. */
const VALUE = /^values?$/i;

/** Of the column in which this field lies over a cell, to edit it. */
export async function headerOfColumn(field: Ref): Promise<string> {
  // It crashes when it is asked for the index of a cell whose document has just been closed.
  if (await isLibreOffice(field)) return '';
  for await (const above of ancestorsOf(field, TABLE_ABOVE)) {
    if (['Table', 'Tree'].includes(controlTypeOf(await roleOf(above)))) return headerIn(above, field);
  }
  return '';
}

async function headerIn(table: Ref, field: Ref): Promise<string> {
  const cell = await cellAt(table, centerOf(await extentsOf(field)));
  if (!cell) return '';
  const { column, header, first } = await placeIn(table, cell);
  return (column === 1 && (header === '' || VALUE.test(header)) && (await entryIn(first))) || header;
}

/** Of the setting or the entry whose value this cell shows. */
export async function nameOfValue(cell: Ref): Promise<string> {
  if ((await roleOf(cell)) !== ROLE.tableCell || (await isLibreOffice(cell))) return '';
  const table = await parentOf(cell);
  const { column, header, first } = await placeIn(table, cell);
  // KDE's lists of files show "4 items" where they tell "4.0 KiB".
  const isInRow =
    column > 0 && controlTypeOf(await roleOf(table)) === 'Tree' && isMeasure(await nameOf(cell));
  return isInRow || (column === 1 && VALUE.test(header)) ? entryIn(first) : '';
}

/** A mere number or date names nothing. */
async function entryIn(cell: Ref): Promise<string> {
  const name = await ownName(cell);
  return /\p{L}/u.test(name) ? name : '';
}

async function placeIn(table: Ref, cell: Ref): Promise<{ column: number; header: string; first: Ref }> {
  const index = await indexOf(cell);
  const [column, row] = await Promise.all([
    ask<number>(table, 'Table.GetColumnAtIndex', 'i', index),
    ask<number>(table, 'Table.GetRowAtIndex', 'i', index),
  ]);
  const [header, first] = await Promise.all([
    ask<Ref>(table, 'Table.GetColumnHeader', 'i', column),
    ask<Ref>(table, 'Table.GetAccessibleAt', 'ii', row, 0),
  ]);
  const isThere = !isNothing(header) && (await isShown(header));
  return { column, header: isThere ? await ownName(header) : '', first };
}

/** GTK 4 tells the titles of columns as plain parts of a row. */
export async function titleAt(
  row: Ref,
  point: PhysicalPoint,
): Promise<{ name: string; bounds: PhysicalRect } | null> {
  if ((await childCountOf(row)) > MOST_COLUMNS) return null;
  for (const part of await childrenOf(row)) {
    const [role, bounds] = await Promise.all([roleOf(part), extentsOf(part)]);
    if (role === ROLE.tableCell) return null;
    if (holds(inset(bounds, -PADDING / 2), point)) return { name: await firstTextIn(part), bounds };
  }
  return null;
}
