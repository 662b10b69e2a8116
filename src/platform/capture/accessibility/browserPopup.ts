import type { PhysicalRect } from '../../types';
import { difference } from '../rects';
import { Budget } from './budget';
import type { Ref } from './bus';
import { extentsOf, isShown } from './extents';
import { ROLE } from './roles';
import { childCountOf, childrenOf, roleOf } from './tree';

const SEARCH_MS = 300;
const DEEPEST = 6;
const MOST_CHILDREN = 100;
const SAME_PLACE = 4;

/**
 * The part of a Firefox window that this popup shows. Its hit test knows nothing of popups: it answers what lies
 * beneath.
 */
export async function browserPopup(frame: Ref, popup: PhysicalRect): Promise<Ref | null> {
  const budget = new Budget(SEARCH_MS);
  let level = await childrenOf(frame);
  for (let depth = 0; depth < DEEPEST && level.length > 0; depth++) {
    const shown = await budget.map(level, async (ref) =>
      (await isShown(ref)) ? [{ ref, role: await roleOf(ref), bounds: await extentsOf(ref) }] : [],
    );
    const found = shown.flat().find(({ bounds }) => difference(bounds, popup) <= SAME_PLACE);
    if (found) return found.ref;
    // Pages stand in panels.
    const open = shown.flat().filter(({ role }) => role !== ROLE.panel);
    const inside = await budget.map(open, async ({ ref }) =>
      (await childCountOf(ref)) <= MOST_CHILDREN ? childrenOf(ref) : [],
    );
    level = inside.flat();
  }
  return null;
}
