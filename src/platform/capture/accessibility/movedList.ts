// Firefox hangs a list that belongs to a drop-down below that, and then forgets that the page has moved the list's box.
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { covers, holds } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { type PlacedControl, smallestOf } from './pointing';
import { controlTypeOf, isInteractive, MENU_ROLES } from './roles';
import { ancestorsOf, childCountOf, childrenOf, roleOf, siblingOf } from './tree';
import { ownText } from './webText';

const HIGHEST_ABOVE = 6;
const MOST_CHILDREN = 10;

const isDropDown = async (ref: Ref) => controlTypeOf(await roleOf(ref)) === 'ComboBox';

/** The drop-down to which an entry belongs. */
async function dropDownAbove(entry: Ref): Promise<Ref | null> {
  for await (const above of ancestorsOf(entry, HIGHEST_ABOVE)) if (await isDropDown(above)) return above;
  return null;
}

/** The box of the list stands right behind the drop-down, and is told as an empty one. */
async function besideBox(hit: Ref, control: Ref | null): Promise<[dropDown: Ref, box: Ref] | null> {
  const isEntry = control !== null && MENU_ROLES.includes(await roleOf(control));
  if (!isEntry && ((await childCountOf(hit)) > 0 || (await ownText(hit)))) return null;
  const dropDown = isEntry ? await dropDownAbove(control) : await siblingOf(hit, -1);
  const box = isEntry && dropDown ? await siblingOf(dropDown, 1) : hit;
  if (!dropDown || !box || !(await isDropDown(dropDown))) return null;
  // A field can stand there too.
  const isBox = (await childCountOf(box)) === 0 && !isInteractive(await roleOf(box));
  return isBox ? [dropDown, box] : null;
}

/** The entry that shows at this point, where Firefox finds another one or none. */
export async function movedEntryAt(
  hit: Ref,
  control: Ref | null,
  entries: readonly PlacedControl[],
  at: PhysicalPoint,
): Promise<Ref | null> {
  const [dropDown, box] = (entries.length > 0 && (await besideBox(hit, control))) || [];
  if (!dropDown || !box || (await childCountOf(dropDown)) > MOST_CHILDREN) return null;
  const [own, whole] = [await extentsOf(dropDown), await extentsOf(box)];
  if (!holds(whole, at)) return null;
  const parts = await childrenOf(dropDown);
  const roles = await Promise.all(parts.map(roleOf));
  const list = parts[roles.findIndex((role) => ['List', 'Menu'].includes(controlTypeOf(role)))];
  if (!list || covers(whole, await extentsOf(list))) return null;
  return entryMovedBy(entries, own, whole, at);
}

const shownPlaces = new WeakMap<Ref, PhysicalRect>();

/** Where an entry of such a list shows, in the program's coordinates. */
export const shownPlaceOf = (entry: Ref) => shownPlaces.get(entry);

/** The entry at this point, where what is told at one place shows at another. */
export function entryMovedBy(
  entries: readonly PlacedControl[],
  told: PhysicalPoint,
  shown: PhysicalPoint,
  at: PhysicalPoint,
): Ref | null {
  const [x, y] = [shown.x - told.x, shown.y - told.y];
  const found = smallestOf(entries, { x: at.x - x, y: at.y - y });
  if (!found) return null;
  const { control, bounds } = found;
  shownPlaces.set(control, { ...bounds, x: bounds.x + x, y: bounds.y + y });
  return control;
}
