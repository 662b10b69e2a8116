// Firefox looks for what is at a point only within the parts of a page that hold it, and finds what lies beneath an open
// menu that reaches beyond them.

import type { PhysicalPoint, PhysicalRect } from '../../types';
import { matching } from '../matching';
import { difference, holds, inset, intersect } from '../rects';
import type { Ref } from './bus';
import { extentsOf, isShown } from './extents';
import { entryMovedBy } from './movedList';
import { CHILD } from './names';
import { isInOpenList, openEntryOf, type PlacedControl } from './pointing';
import { controlTypeOf, hasState, ROLE, STATE } from './roles';
import {
  attributesOf,
  childCountOf,
  childOf,
  childrenOf,
  DEEPEST_PAGE,
  isNothing,
  isWithin,
  parentOf,
  roleOf,
  siblingOf,
  statesOf,
  windowOf,
} from './tree';
import { ownText } from './webText';

const HIGHEST_ABOVE = 10;
const MOST_LAYERS = 12;
const MOST_CHILDREN = 12;
const MOST_ENTRIES = 100;
const DEEPEST = 3;
const HIGHEST_BAR = 100;
const HIGHEST_CARD = 400;
const MOST_OVERLAP = 4;

/** A list that scrolls keeps the places of the entries beyond its edge, and one that lies across that still shows. */
async function isScrolledOut(entry: Ref, list: PhysicalRect): Promise<boolean> {
  const beyond = intersect(await extentsOf(entry), list) ? await siblingOf(entry, 1) : entry;
  return beyond !== null && !(await isShown(beyond));
}

/** Unlike a link or a plain list, which can be any part of the page. */
async function isMenuEntry(entry: Ref): Promise<boolean> {
  const [role, about] = await Promise.all([roleOf(entry), attributesOf(entry)]);
  return controlTypeOf(role).startsWith('Menu') || about['xml-roles'] === 'option';
}

/**
 * Pages often reach beyond what holds them, and a dialog may lie over them there. But an open list reaches beyond a
 * smaller part, and a menu of links hangs below a bar.
 */
async function isOpenBeyond(part: PhysicalRect, list: PhysicalRect, entry: Ref): Promise<boolean> {
  if (controlTypeOf(await roleOf(entry)) === 'Hyperlink')
    return part.height <= HIGHEST_BAR && !intersect(inset(part, MOST_OVERLAP), list);
  return part.height <= HIGHEST_CARD || isMenuEntry(entry);
}

/** Columns can reach beyond what holds them too, and a dialog lies over them. It holds the lists that open over it. */
export async function isInDialogOver(entry: Ref, hit: Ref): Promise<boolean> {
  const around = controlTypeOf(await roleOf(hit)) === 'Window' ? hit : await windowOf(hit);
  return around !== null && !(await isWithin(entry, around, DEEPEST_PAGE));
}

/** The entry or link of an open list or menu that reaches beyond the part of the page around it. */
export async function entryBeyond(
  entries: readonly PlacedControl[],
  hit: Ref,
  at: PhysicalPoint,
): Promise<Ref | null> {
  const entry = await openEntryOf(entries, at);
  if (!entry || (await isWithin(hit, entry, HIGHEST_ABOVE))) return null;
  if (await isInDialogOver(entry, hit)) return null;
  let above = entry;
  let within = await extentsOf(entry);
  for (let step = 0; step < HIGHEST_ABOVE && above[1] !== hit[1]; step++) {
    const place = await extentsOf(above);
    if (!holds(place, at)) {
      const isOpen = await isOpenBeyond(place, within, entry);
      // A folded section has no height, and what it holds does not show.
      return isOpen && place.height > 0 && !(await isScrolledOut(entry, place)) ? entry : null;
    }
    within = place;
    above = await parentOf(above);
    if ((await roleOf(above)) === ROLE.documentWeb) return null;
  }
  return null;
}

/**
 * What stands at this point in a menu or list that a library has opened at the end of the page. Firefox may find it
 * there by itself, but not in a layer of no height, of which it also says that it does not show.
 */
export async function floatingPartAt(hit: Ref, at: PhysicalPoint): Promise<Ref | null> {
  const [page, found] = await pageAround(hit);
  const count = page ? await childCountOf(page) : 0;
  for (let index = count - 1; index > 0 && index >= count - MOST_LAYERS; index--) {
    const layer = await childOf(page!, index);
    if (layer[1] === found[1]) return null;
    const part = (await isShown(layer)) ? null : await partAt(layer, at, 0);
    // The list in an empty box may belong to a field, and its entry has been found there.
    if (part) return (await isEmpty(part)) && (await isMenuEntry(hit)) ? null : part;
  }
  return null;
}

const isAsLarge = (one: PhysicalRect, other: PhysicalRect) =>
  Math.max(Math.abs(one.width - other.width), Math.abs(one.height - other.height)) <= MOST_OVERLAP;

async function isEmpty(part: Ref, depth = 0): Promise<boolean> {
  const [count, text] = await Promise.all([childCountOf(part), ownText(part)]);
  if (text.replace(CHILD, '') !== '') return false;
  return count === 0 || (count === 1 && depth < DEEPEST && isEmpty((await childrenOf(part))[0]!, depth + 1));
}

/**
 * The entry that shows at this point in a list at the end of the page, where that belongs to a field. Firefox tells the
 * list with the field and at the corner of the page, and an empty layer of its size in its place.
 */
export async function entryInEmptyLayer(
  entries: readonly PlacedControl[],
  hit: Ref,
  at: PhysicalPoint,
): Promise<Ref | null> {
  const [page] = entries.length > 0 ? await pageAround(hit) : [null];
  const count = page ? await childCountOf(page) : 0;
  const layers = await Promise.all(
    Array.from({ length: Math.min(count, MOST_LAYERS) }, (_, index) => childOf(page!, count - 1 - index)),
  );
  const places = await Promise.all(layers.map(extentsOf));
  const top = places.findIndex((place) => holds(place, at));
  if (top < 0 || !(await isEmpty(layers[top]!))) return null;
  const box = places[top]!;
  const lists = await Promise.all(entries.map(async ({ control }) => extentsOf(await parentOf(control))));
  const list = lists.find((place) => isAsLarge(place, box));
  if (!list) return null;
  const inList = entries.filter((_, index) => difference(lists[index]!, list) === 0);
  const entry = entryMovedBy(inList, list, box, at);
  return entry && (await isMenuEntry(entry)) && (await isInOpenList(entry)) ? entry : null;
}

/** With the child of the page that holds the part. */
async function pageAround(part: Ref): Promise<[page: Ref | null, child: Ref]> {
  let [child, above] = [part, part];
  for (let step = 0; step < DEEPEST_PAGE && !isNothing(above); step++) {
    if ((await roleOf(above)) === ROLE.documentWeb) return [above, child];
    [child, above] = [above, await parentOf(above)];
  }
  return [null, child];
}

/** Closed dialogs and menus often keep their places and are only transparent. */
async function topmostAt(parts: readonly Ref[], at: PhysicalPoint): Promise<Ref | undefined> {
  const around = await matching(parts, async (part) => holds(await extentsOf(part), at));
  // The entries of a closed drop-down still count as showing, but most not as visible.
  const shown = await Promise.all(around.map(isVisible));
  return around[shown.lastIndexOf(true)];
}

async function isVisible(part: Ref): Promise<boolean> {
  return (await isShown(part)) && hasState(await statesOf(part), STATE.visible);
}

async function deepestIn(part: Ref, at: PhysicalPoint): Promise<Ref> {
  const isSmall = (await childCountOf(part)) <= MOST_ENTRIES;
  const child = isSmall ? await topmostAt(await childrenOf(part), at) : undefined;
  return child ? deepestIn(child, at) : part;
}

async function partAt(layer: Ref, at: PhysicalPoint, depth: number): Promise<Ref | null> {
  if (depth === DEEPEST || (await childCountOf(layer)) > MOST_CHILDREN) return null;
  const children = await childrenOf(layer);
  const found = await topmostAt(children, at);
  if (found) return deepestIn(found, at);
  for (const child of children) {
    const part = await partAt(child, at, depth + 1);
    if (part) return part;
  }
  return null;
}
