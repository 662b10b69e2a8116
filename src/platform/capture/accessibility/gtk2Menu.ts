// GTK 2 never says that the entries of its menus are showing, but tells which one the pointer has chosen.
import type { PhysicalPoint } from '../../types';
import { holds } from '../rects';
import { ask, type Ref } from './bus';
import { extentsOf } from './extents';
import { isNothing } from './tree';

const DEEPEST = 8;

/** The entry at this point of the menus that are open from this menu bar. */
export async function chosenEntryAt(bar: Ref, at: PhysicalPoint): Promise<Ref | null> {
  let chosen = bar;
  let found: Ref | null = null;
  for (let depth = 0; depth < DEEPEST; depth++) {
    const next = await ask<Ref>(chosen, 'Selection.GetSelectedChild', 'i', 0).catch(() => null);
    if (!next || isNothing(next)) break;
    if (holds(await extentsOf(next), at)) found = next;
    chosen = next;
  }
  return found;
}
