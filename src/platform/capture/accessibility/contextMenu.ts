// Qt leaves context menus out of its tree, and GTK 3 tells those that belong to a menu bar as closed. Only the entry
// under the pointer tells that it has the keyboard.
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { holds } from '../rects';
import { listen, type Ref } from './bus';
import type { Frame } from './element';
import { extentsOf, isShown } from './extents';
import { toScreen } from './placement';
import { controlTypeOf } from './roles';
import { parentOf, roleOf, toolkitOf } from './tree';

const ROUNDING = 3;
const ROW_HEIGHT = 24;

let entry: Ref | null = null;
/** Whether it was heard of since the pointer last rested outside of all menus. */
let isRecent = false;

export function leaveMenus(): void {
  isRecent = false;
}

/** Answers the function that stops it. */
export function watchContextMenus(): Promise<() => void> {
  return listen(['object:state-changed:focused'], ({ name, detail, value, source }) => {
    if (name === 'StateChanged' && detail === 'focused' && value === 1) [entry, isRecent] = [source, true];
  });
}

/** The menu of the frame's program that fills this popup. */
export async function contextMenuIn({ ref, placement }: Frame, popup: PhysicalRect): Promise<Ref | null> {
  if (entry?.[0] !== ref[0] || (await toolkitOf(ref)) !== 'Qt') return null;
  const menu = await parentOf(entry);
  const { width, height } = toScreen(placement, await extentsOf(menu));
  const miss = Math.hypot(width - popup.width, height - popup.height);
  return miss <= ROUNDING ? menu : null;
}

interface PointedEntry {
  entry: Ref;
  /** On the screen. */
  row: PhysicalRect;
}

/** An entry that stands in two menus is told as a part of one of them only, often of a closed one. */
export async function pointedEntryIn(
  { ref, placement }: Frame,
  popup: PhysicalRect,
  point: PhysicalPoint,
): Promise<PointedEntry | null> {
  const pointed = entry;
  if (!pointed || !isRecent || pointed[0] !== ref[0]) return null;
  const [role, menu, toolkit] = await Promise.all([roleOf(pointed), parentOf(pointed), toolkitOf(ref)]);
  if (toolkit === 'gtk') {
    const row = toScreen(placement, await extentsOf(pointed));
    const isEntry = controlTypeOf(await roleOf(menu)) === 'Menu' && holds(row, point);
    return isEntry ? { entry: pointed, row } : null;
  }
  if (toolkit !== 'Qt' || controlTypeOf(role) !== 'MenuItem') return null;
  const isElsewhere = (await extentsOf(menu)).width === 0 || !(await isShown(menu));
  if (!isElsewhere || entry !== pointed) return null;
  const height = ROW_HEIGHT * placement.scale;
  return { entry: pointed, row: { ...popup, y: Math.round(point.y - height / 2), height } };
}
