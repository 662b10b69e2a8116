// Finds what Firefox's hit test misses. It tries the clip path of a part of a page only in the middle of the window, takes
// a clipped sidebar for hidden, and finds what lies behind it.

import type { PhysicalPoint, PhysicalRect } from '../../types';
import { matching } from '../matching';
import { holds, intersect } from '../rects';
import type { Ref } from './bus';
import { extentsOf, isShown } from './extents';
import { controlTypeOf, ROLE } from './roles';
import { ancestorsOf, childCountOf, childrenOf, roleOf, toolkitOf } from './tree';

const MOST_COLUMNS = 12;
const MOST_ENTRIES = 100;
const DEEPEST = 15;
/** Places are rounded. */
const UNEVEN = 1;

/**
 * What stands at this point in a sidebar that adjoins the rest of the page, or appears while the pointer is there. A
 * closed sidebar lies over the page or apart.
 */
export async function clippedPartAt(hit: Ref, at: PhysicalPoint): Promise<Ref | null> {
  if ((await toolkitOf(hit)) !== 'Gecko' || (await childCountOf(hit)) > MOST_COLUMNS) return null;
  const columns = await childrenOf(hit);
  const [roles, places] = await Promise.all([
    Promise.all(columns.map(roleOf)),
    Promise.all(columns.map(extentsOf)),
  ]);
  // What shows only while the pointer is on its row is still told as hidden, in a part without a place.
  const lost = columns.find((_, column) => places[column]!.width < 0);
  const revealed = lost && (await onlyPartAt(lost, at));
  if (revealed && revealed !== lost) return revealed;
  const index = places.findIndex((place) => holds(place, at));
  const [sidebar, place] = [columns[index], places[index]];
  if (!sidebar || !place || roles[index] !== ROLE.landmark || (await isShown(sidebar))) return null;
  const others = places.filter((other) => other !== place);
  const isColumn =
    others.some((other) => adjoins(place, other)) && !others.some((other) => intersect(place, other));
  return isColumn ? onlyPartAt(sidebar, at) : null;
}

/**
 * What stands at this point in a dialog or menu outside of which a page takes no clicks. Until something in it changes,
 * Firefox may find no more than the page there, and says that nothing of that shows.
 */
export async function unfoundPartAt(hit: Ref, at: PhysicalPoint): Promise<Ref | null> {
  const isPage = (await toolkitOf(hit)) === 'Gecko' && (await roleOf(hit)) === ROLE.documentWeb;
  if (!isPage || (await childCountOf(hit)) > MOST_COLUMNS) return null;
  const shown = await Promise.all((await childrenOf(hit)).map(isShown));
  return shown.includes(true) ? null : onlyPartAt(hit, at);
}

/**
 * The layer of a page that lies over this part beyond the end of the page's body. Where the body cuts off what is in it,
 * Firefox finds there only what is fixed to the window, such as the list below a dialog.
 */
export async function layerOver(hit: Ref, at: PhysicalPoint): Promise<Ref | null> {
  const path = [hit];
  for await (const above of ancestorsOf(hit, DEEPEST)) {
    if ((await roleOf(above)) !== ROLE.documentWeb) {
      path.push(above);
      continue;
    }
    const [own, body] = path.slice(-2);
    if (!own || !body || (await childCountOf(above)) !== 1 || holds(await extentsOf(body), at)) return null;
    if ((await childCountOf(body)) > MOST_ENTRIES) return null;
    const layers = await matching(
      await childrenOf(body),
      async (one) => holds(await extentsOf(one), at) && (await isShown(one)),
    );
    const top = layers.at(-1);
    // A layer for messages lies over the whole page even when it is empty.
    return top && top[1] !== own[1] && (await onlyPartAt(top, at))?.[1] !== top[1] ? top : null;
  }
  return null;
}

const adjoins = (one: PhysicalRect, other: PhysicalRect) =>
  [other.x - one.x - one.width, one.x - other.x - other.width].some((gap) => Math.abs(gap) <= UNEVEN);

/** Null where parts lie over each other, as nothing tells which of them is seen. What is chosen in a list is no part. */
async function onlyPartAt(part: Ref, at: PhysicalPoint, depth = 0): Promise<Ref | null> {
  if (depth === DEEPEST || (await childCountOf(part)) > MOST_ENTRIES) return null;
  if (controlTypeOf(await roleOf(part)) === 'ComboBox') return part;
  const [child, another] = await matching(await childrenOf(part), async (one) =>
    holds(await extentsOf(one), at),
  );
  if (another) return null;
  return child ? onlyPartAt(child, at, depth + 1) : part;
}
