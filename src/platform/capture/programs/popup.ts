// Menus and lists that have a window of their own, but are told as parts of the one that opened them.
import { covers, growRect } from '@shared/rects';
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { matching } from '../matching';
import { difference } from '../rects';
import type { Ref } from './bus';
import { extentsOf, isShown } from './extents';
import type { Frame } from './frame';
import { toScreen } from './placement';
import { controlTypeOf, hasState, MENU_ROLES, ROLE, rolesOf, STATE } from './roles';
import { toolkitOf } from './toolkit';
import { childrenOf, holderOf, lastFocus, matchesIn, parentOf, roleOf, statesOf } from './tree';
import { placedControls, visibleControls } from './visibleControls';

const SAME_SIZE = 8;
/** Some are told without their padding, which is the same on all sides. */
const WIDEST_PADDING = 24;

/** Around the entries of a popup. */
const BORDER = 8;

let last: { key: string; ref: Ref } | null = null;

/** The part of the window that fills this popup, where only its size tells. */
export async function popupIn({ ref, placement }: Frame, popup: PhysicalRect): Promise<Frame | null> {
  if ((await toolkitOf(ref)).placesPopups) return null;
  const { scale } = placement;
  const fits = ({ width, height }: PhysicalRect) => {
    const [wider, higher] = [popup.width - width * scale, popup.height - height * scale];
    const isPadded = wider > 0 && wider <= WIDEST_PADDING * scale && Math.abs(wider - higher) <= 2 * scale;
    return isPadded || Math.hypot(wider, higher) <= SAME_SIZE;
  };
  const framed = async (part: Ref) => {
    const { x, y } = await extentsOf(part);
    return { ref: part, placement: { scale, x: popup.x - x * scale, y: popup.y - y * scale } };
  };
  const key = JSON.stringify([ref, popup]);
  if (last?.key === key && (await isShown(last.ref).catch(() => false))) return framed(last.ref);
  const find = async (roles?: readonly number[]) =>
    (await placedControls(ref, { roles })).find(({ bounds }) => fits(bounds))?.control;
  // Most are menus.
  const part = (await find([ROLE.menu])) ?? (await find());
  if (!part) return null;
  last = { key, ref: part };
  return framed(part);
}

/** The part that fills this popup in a browser, which tells its panels and menus below the window or its toolbars. */
export async function panelIn(frame: Frame, popup: PhysicalRect): Promise<Frame | null> {
  if (!(await toolkitOf(frame.ref)).hasPages) return null;
  const fills = async (part: Ref) => {
    const place = toScreen(frame.placement, await extentsOf(part));
    return difference(place, popup) <= SAME_SIZE && isShown(part);
  };
  const parts = await childrenOf(frame.ref);
  // Buttons come and go while a page loads.
  const inner = await Promise.all(parts.map((part) => childrenOf(part).catch(() => [])));
  const [panel] = await matching([...parts, ...inner.flat()], (part) => fills(part).catch(() => false));
  return panel ? { ...frame, ref: panel } : null;
}

/**
 * The one of these parts that is the list of a drop-down and fills the popup. Qt 5 never says that a drop-down is open, and
 * tells its entries wider than the list, but a closed list has no place.
 */
async function dropDownList({ placement }: Frame, popup: PhysicalRect, parts: Ref[]): Promise<Frame | null> {
  const isOpen = async (part: Ref) => {
    const [role, holder] = await Promise.all([roleOf(part), parentOf(part).then(roleOf)]);
    if (role !== ROLE.list || controlTypeOf(holder) !== 'ComboBox') return false;
    const place = toScreen(placement, await extentsOf(part));
    return (
      covers(growRect(popup, BORDER), place) &&
      covers(growRect(place, WIDEST_PADDING * placement.scale), popup)
    );
  };
  const [list] = await matching(parts, (part) => isOpen(part).catch(() => false));
  return list ? { ref: list, placement } : null;
}

/** Found long before a walk over the window ends: it has the keyboard, or one of its entries has. */
export async function focusedListIn(frame: Frame, popup: PhysicalRect): Promise<Frame | null> {
  const focused = lastFocus.get(frame.ref[0]);
  const holder = focused && (await parentOf(focused).catch(() => null));
  return holder ? dropDownList(frame, popup, [focused, holder]) : null;
}

export async function openListIn(frame: Frame, popup: PhysicalRect): Promise<Frame | null> {
  if ((await toolkitOf(frame.ref)).hasPages) return null;
  return dropDownList(frame, popup, await visibleControls(frame.ref, { roles: [ROLE.list] }));
}

/**
 * The entry at this point in an open menu or list. Some are told only as wide as their texts, and what the window shows
 * beneath the popup may be entries too.
 */
export async function listedEntryAt(
  { ref, placement }: Frame,
  popup: PhysicalRect,
  { y }: PhysicalPoint,
): Promise<Ref | null> {
  const inRow = async (root: Ref) => {
    const entries = await placedControls(root, { roles: MENU_ROLES });
    const there = entries.filter(({ bounds }) => {
      const place = toScreen(placement, bounds);
      return covers(growRect(popup, BORDER), place) && y >= place.y && y < place.y + place.height;
    });
    const smallest = there.sort((one, other) => one.bounds.height - other.bounds.height);
    const [entry] = await matching(smallest, ({ control }) => isInOpenList(control));
    return entry?.control ?? null;
  };
  // Qt does not list the menus that buttons and right clicks open, but tells which entry has the keyboard.
  const focused = lastFocus.get(ref[0]);
  const menu = focused && (await holderOf(focused, rolesOf('Menu'), 1).catch(() => null));
  const entry = menu && (await inRow(menu));
  if (entry) return entry;
  // The open menus of a menu bar are found long before a walk over the whole window ends. Pages have none.
  const { hasPages } = await toolkitOf(ref);
  const [bar] = hasPages ? [] : await visibleControls(ref, { roles: [ROLE.menuBar], limit: 1 });
  return (bar && (await inRow(bar))) ?? inRow(ref);
}

/**
 * What was chosen from a drop-down of a web page whose list this popup was. Browsers tell at once that the list has closed
 * and what was chosen.
 */
export async function chosenFrom({ ref, placement }: Frame, popup: PhysicalRect): Promise<Ref | null> {
  if (!(await toolkitOf(ref)).hasPages) return null;
  const wanted = { roles: rolesOf('ComboBox'), states: [STATE.focused], limit: 1 };
  const [dropDown] = await visibleControls(ref, wanted);
  if (!dropDown || hasState(await statesOf(dropDown), STATE.expanded)) return null;
  const field = toScreen(placement, await extentsOf(dropDown));
  // Another menu may have been open over the page.
  const isBelow = Math.abs(field.y + field.height - popup.y) <= BORDER;
  const isAbove = Math.abs(popup.y + popup.height - field.y) <= BORDER;
  if (Math.abs(field.x - popup.x) > BORDER || !(isBelow || isAbove)) return null;
  const [chosen] = await matchesIn(dropDown, { states: [STATE.selected], limit: 1 });
  return chosen ?? null;
}

/** The entry under the pointer, where the program tells it as one of a closed menu that has the same action. */
export async function sharedEntry({ ref }: Frame): Promise<Ref | null> {
  const focused = (await toolkitOf(ref)).sharesEntries && lastFocus.get(ref[0]);
  const menu = focused && (await holderOf(focused, rolesOf('Menu'), 1).catch(() => null));
  return menu && !(await isShown(menu)) ? focused : null;
}

async function isInOpenList(entry: Ref): Promise<boolean> {
  const list = await holderOf(entry, ['ComboBox', 'Menu'].flatMap(rolesOf), 2);
  if (!list) return false;
  return controlTypeOf(await roleOf(list)) === 'Menu' || hasState(await statesOf(list), STATE.expanded);
}
