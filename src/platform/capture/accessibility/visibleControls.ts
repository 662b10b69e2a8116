// Searches another program's AT-SPI tree. Every call is bounded, and so is their number.
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { holds, inset } from '../rects';
import { within } from '../within';
import { Budget } from './budget';
import { ask, type Ref } from './bus';
import { extentsOf, holdsOwnCentre } from './extents';
import { bits, CELL_ROLES, hasState, ROLE, rolesOf, STATE, type States } from './roles';
import { isSheetCell } from './sheet';
import { type Cells, shownChildren } from './shownChildren';
import { isBrowser, isGtk4, roleOf, statesOf, toolkitOf } from './tree';

export interface Wanted {
  /** Any of these; all kinds when left out. */
  roles?: readonly number[];
  states?: readonly number[];
  /** Follows only the branches that hold this point, in the program's coordinates. */
  at?: PhysicalPoint;
  /** Whether a control with this place is one. */
  fits?: (bounds: PhysicalRect) => boolean;
  /** Leaves out what a pane that does not hold this point has scrolled away. */
  seenAt?: PhysicalPoint;
  /** How far outside a branch that point may lie. */
  reach?: number;
  /** By default those of lists, when their roles are wanted. */
  cells?: Cells;
  /** A branch that is left out. */
  without?: Ref | null;
  limit?: number;
  /** Up to how many nodes below the root a browser is to search at once. */
  atOnce?: number;
  /** After this time, what has been found so far is the answer. */
  timeoutMs?: number;
  /** Fails then, for those who want to know that there is nothing else. */
  isWhole?: boolean;
}

const TIMEOUT_MS = 1000;
/** A browser searches a branch of fewer nodes by itself within a few milliseconds. */
const SMALL_BRANCH = 300;
const LEAVES = ['ScrollBar', 'Separator'].flatMap(rolesOf);
const WITHOUT_HEIGHT: readonly number[] = [ROLE.menuBar, ROLE.list];
const MATCH_ALL = 1;
const MATCH_ANY = 2;
const DOCUMENT_ORDER = 1;

/** The controls within a window or a control that are on the screen just now, in reading order. */
export async function visibleControls(root: Ref, wanted: Wanted = {}): Promise<Ref[]> {
  const { roles = [], states = [], at, seenAt, reach = 0, limit = Infinity, timeoutMs = TIMEOUT_MS } = wanted;
  const { atOnce = SMALL_BRANCH } = wanted;
  const cells = wanted.cells ?? roles.some((role) => CELL_ROLES.includes(role));
  const budget = new Budget(timeoutMs);
  const [view, browser, gtk4, scene] = await Promise.all([
    extentsOf(root),
    isBrowser(root),
    isGtk4(root),
    isInScene(root),
  ]);
  const shown = gtk4 ? STATE.visible : STATE.showing;
  const matches: { ref: Ref; place: number[] }[] = [];
  const add = (ref: Ref, place: number[]) => {
    if (matches.push({ ref, place }) >= limit) budget.close();
  };

  const fits = async (ref: Ref) => !wanted.fits || wanted.fits(await budget.spend(() => extentsOf(ref)));

  async function visit(ref: Ref, place: number[], parentRole: number, isLarge: boolean): Promise<void> {
    if (ref[1] === wanted.without?.[1]) return;
    if (isSheetCell(ref) && states.length === 0 && !at) {
      if (!roles.length || roles.includes(ROLE.tableCell)) add(ref, place);
      return;
    }
    // The page of a tab lies outside the tab.
    const isAway = at && !holds(inset(await budget.spend(() => extentsOf(ref)), -reach), at);
    if (isAway && parentRole !== ROLE.pageTabList) return;
    // GTK 4's trees are deep, so the way down to a point is asked for without waiting.
    const children = gtk4 && at ? shownChildren(ref, view, cells, budget).catch(() => []) : undefined;
    const [own, isThere] = await Promise.all([
      budget.spend(() => statesOf(ref)),
      !gtk4 || budget.spend(() => holdsOwnCentre(ref)),
    ]);
    if (!(isThere || hasState(own, STATE.showing)) || !(scene || hasState(own, shown))) return;
    const role = await budget.spend(() => roleOf(ref));
    if (seenAt && role === ROLE.scrollPane && !holds(await budget.spend(() => extentsOf(ref)), seenAt))
      return;
    // LibreOffice keeps a second menu bar without height, whose menus lie over the toolbars, and Qt tells the entries
    // of closed drop-down lists in the window's corner.
    if (WITHOUT_HEIGHT.includes(role) && (await budget.spend(() => extentsOf(ref))).height === 0) return;
    // An open menu of GTK 4 is a window of its own, but counts as a part of what it was opened from.
    if (gtk4 && at && role === ROLE.menu) return;
    const isWanted = states.every((state) => hasState(own, state)) && (!roles.length || roles.includes(role));
    if (isWanted && (await fits(ref))) add(ref, place);
    const isSubmenu = parentRole === ROLE.menuBar || parentRole === ROLE.menu;
    if (isSubmenu && role === ROLE.menu && !browser && !isOpen(own)) return;
    if (browser || !LEAVES.includes(role)) await descend(ref, place, role, isLarge, children);
  }

  async function descend(
    ref: Ref,
    place: number[],
    role: number,
    isLarge: boolean,
    listed?: Promise<Ref[]>,
  ): Promise<void> {
    const small = ref === root ? atOnce : SMALL_BRANCH;
    const found = browser && !isLarge && (await searchIfSmall(ref, small, wanted, budget));
    if (found) {
      const fitting = await Promise.all(found.map(fits));
      for (const [index, match] of found.entries()) if (fitting[index]) add(match, [...place, index]);
      return;
    }
    const children = await (listed ?? shownChildren(ref, view, cells, budget));
    const onlyChild = children.length === 1;
    await Promise.allSettled(
      children.map((child, index) => visit(child, [...place, index], role, onlyChild)),
    );
  }

  await within(timeoutMs, descend(root, [], 0, false), null).catch(() => {});
  if (wanted.isWhole && budget.left === 0) throw new Error('The search ran out of time');
  budget.close();
  return matches
    .toSorted((one, other) => inDocumentOrder(one.place, other.place))
    .slice(0, limit)
    .map(({ ref }) => ref);
}

/** Nothing that Qt Quick draws within a widget counts as shown. Hidden parts have no size. */
async function isInScene(root: Ref): Promise<boolean> {
  return (await toolkitOf(root)) === 'Qt' && !hasState(await statesOf(root), STATE.showing);
}

const isOpen = (menu: States) => [STATE.selected, STATE.expanded].some((state) => hasState(menu, state));

function inDocumentOrder(one: number[], other: number[]): number {
  const depth = one.findIndex((index, at) => index !== other[at]);
  return depth < 0 || depth >= other.length ? one.length - other.length : one[depth]! - other[depth]!;
}

/**
 * Collection.GetMatches blocks the program until it has walked the whole branch, unless enough has matched. So a
 * rule that matches everything measures the branch first. Null for a large one.
 */
async function searchIfSmall(ref: Ref, small: number, { roles = [], states = [] }: Wanted, budget: Budget) {
  const search = (states: readonly number[], roles: readonly number[]) => {
    const rule = [bits(states, 2), MATCH_ALL, {}, MATCH_ALL, bits(roles, 5), MATCH_ANY, [], MATCH_ALL, false];
    const request = [rule, DOCUMENT_ORDER, small, true];
    return budget.spend(() => ask<Ref[]>(ref, 'Collection.GetMatches', '(aiia{ss}iaiiasib)uib', ...request));
  };
  const all = await search([], []).catch(() => null);
  if (!all || all.length >= small) return null;
  return all.length === 0 ? all : search([STATE.showing, ...states], roles);
}
