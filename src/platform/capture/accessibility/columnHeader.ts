import { centerOf } from '../rects';
import { ask, type Ref, read } from './bus';
import { extentsOf, isShown } from './extents';
import { cellAt } from './grid';
import { ownName } from './ownName';
import { controlTypeOf } from './roles';
import { isNothing, parentOf, roleOf } from './tree';

const TABLE_ABOVE = 2;

/**
 * Of the column in which this field lies over a cell, to edit it. A list of names and values needs no header: there the
 * name stands before the field.
 */
export async function headerOfColumn(field: Ref): Promise<string> {
  let above = field;
  for (let step = 0; step < TABLE_ABOVE; step++) {
    above = await parentOf(above);
    if (['Table', 'Tree'].includes(controlTypeOf(await roleOf(above)))) return headerIn(above, field);
  }
  return '';
}

async function headerIn(table: Ref, field: Ref): Promise<string> {
  const cell = await cellAt(table, centerOf(await extentsOf(field)));
  if (!cell) return '';
  const index = await ask<number>(cell, 'Accessible.GetIndexInParent');
  const [column, columns] = await Promise.all([
    ask<number>(table, 'Table.GetColumnAtIndex', 'i', index),
    read<number>(table, 'Table.NColumns'),
  ]);
  if (columns === 2 && column === 1) {
    const row = await ask<number>(table, 'Table.GetRowAtIndex', 'i', index);
    const name = await ownName(await ask<Ref>(table, 'Table.GetAccessibleAt', 'ii', row, 0));
    if (name) return name;
  }
  const header = await ask<Ref>(table, 'Table.GetColumnHeader', 'i', column);
  return !isNothing(header) && (await isShown(header)) ? ownName(header) : '';
}
