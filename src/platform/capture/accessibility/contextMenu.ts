// Qt leaves context menus out of its tree. Only the entry under the pointer tells that it has the keyboard.
import type { PhysicalRect } from '../../types';
import { listen, type Ref } from './bus';
import type { Frame } from './element';
import { extentsOf } from './extents';
import { toScreen } from './placement';
import { parentOf, toolkitOf } from './tree';

const ROUNDING = 3;

let entry: Ref | null = null;

/** Answers the function that stops it. */
export function watchContextMenus(): Promise<() => void> {
  return listen(['object:state-changed:focused'], ({ name, detail, value, source }) => {
    if (name === 'StateChanged' && detail === 'focused' && value === 1) entry = source;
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
