// Searches another program's AT-SPI tree. Every call is bounded, and so is their number.
import type { PhysicalRect } from '../../types';
import { intersect } from '../rects';
import { within } from '../within';
import { Budget } from './budget';
import { askingOnce, type Ref } from './bus';
import { extentsOf } from './extents';
import { CELL_ROLES, hasState, ROLE, rolesOf, STATE, type States } from './roles';
import { isSheetCell } from './sheet';
import { type Cells, shownChildren } from './shownChildren';
import { toolkitOf } from './toolkit';
import { matchesIn, roleOf, statesOf } from './tree';

export interface Wanted {
  /** Any of these; all kinds when left out. */
  roles?: readonly number[];
  states?: readonly number[];
  /** Follows only the branches that reach into this area, in the program's coordinates. */
  near?: PhysicalRect;
  /** By default those of lists, when their roles are wanted. */
  cells?: Cells;
  /** A branch that is left out. */
  without?: Ref | null;
  limit?: number;
  /** After this time, what has been found so far is the answer. */
  timeoutMs?: number;
}

export interface PlacedControl {
  control: Ref;
  /** As the program tells it. */
  bounds: PhysicalRect;
}

const TIMEOUT_MS = 1000;
/** A search that ends sooner has told of all controls. */
export const PLACING_MS = 400;
/** A browser searches a branch of fewer nodes by itself within a few milliseconds. */
const SMALL_BRANCH = 300;
const LEAVES = ['ScrollBar', 'Separator'].flatMap(rolesOf);
/** Closed ones are told without a height, and their entries lie over other controls. */
const CLOSED_WITHOUT_HEIGHT: readonly number[] = [ROLE.menuBar, ROLE.list];

/** The controls within a window or a control that are on the screen just now, in reading order. */
export const visibleControls = (root: Ref, wanted: Wanted = {}): Promise<Ref[]> =>
  askingOnce(() => search(root, wanted));

export async function placedControls(root: Ref, wanted: Wanted): Promise<PlacedControl[]> {
  const controls = await visibleControls(root, { cells: false, ...wanted });
  return new Budget(PLACING_MS).map(controls, async (control) => ({
    control,
    bounds: await extentsOf(control),
  }));
}

async function search(root: Ref, wanted: Wanted): Promise<Ref[]> {
  const { roles = [], states = [], near, limit = Infinity, timeoutMs = TIMEOUT_MS } = wanted;
  const cells = wanted.cells ?? roles.some((role) => CELL_ROLES.includes(role));
  const budget = new Budget(timeoutMs);
  const [view, toolkit, rootRole] = await Promise.all([extentsOf(root), toolkitOf(root), roleOf(root)]);
  const matches: { ref: Ref; place: number[] }[] = [];
  const add = (ref: Ref, place: number[]) => {
    if (matches.push({ ref, place }) >= limit) budget.close();
  };

  async function visit(ref: Ref, place: number[], parentRole: number, isLarge: boolean): Promise<void> {
    if (ref[1] === wanted.without?.[1]) return;
    if (isSheetCell(ref) && states.length === 0 && !near) {
      if (!roles.length || roles.includes(ROLE.tableCell)) add(ref, place);
      return;
    }
    // The page of a tab lies outside the tab.
    if (near && parentRole !== ROLE.pageTabList && !reaches(await budget.spend(() => extentsOf(ref)), near))
      return;
    // The way down is asked for without waiting, for some trees are deep.
    const children = near ? shownChildren(ref, view, cells, budget).catch(() => []) : undefined;
    const own = await budget.spend(() => statesOf(ref));
    // The frame around another program's part, such as a web page, may tell no state at all.
    const isFrame = own.every((states) => states === 0);
    if (!isFrame && !(await budget.spend(async () => toolkit.isShown(ref, own)))) return;
    const role = await budget.spend(() => roleOf(ref));
    if (CLOSED_WITHOUT_HEIGHT.includes(role) && (await budget.spend(() => extentsOf(ref))).height === 0)
      return;
    const isWanted = states.every((state) => hasState(own, state)) && (!roles.length || roles.includes(role));
    if (isWanted) add(ref, place);
    if (parentRole === ROLE.menuBar && role === ROLE.menu && !isOpen(own)) return;
    if (!LEAVES.includes(role)) await descend(ref, place, role, isLarge, children);
  }

  async function descend(
    ref: Ref,
    place: number[],
    role: number,
    isLarge: boolean,
    listed?: Promise<Ref[]>,
  ): Promise<void> {
    const found = toolkit.hasPages && !isLarge && (await searchIfSmall(ref, wanted, budget));
    if (found) {
      for (const [index, match] of found.entries()) add(match, [...place, index]);
      return;
    }
    const children = await (listed ?? shownChildren(ref, view, cells, budget));
    const onlyChild = children.length === 1;
    await Promise.allSettled(
      children.map((child, index) => visit(child, [...place, index], role, onlyChild)),
    );
  }

  await within(timeoutMs, descend(root, [], rootRole, false), null).catch(() => {});
  budget.close();
  return matches
    .toSorted((one, other) => inDocumentOrder(one.place, other.place))
    .slice(0, limit)
    .map(({ ref }) => ref);
}

/** What a page lets float or stand elsewhere takes no room in the part around it. */
const reaches = (branch: PhysicalRect, near: PhysicalRect) =>
  branch.width === 0 || branch.height === 0 || intersect(branch, near) !== null;

const isOpen = (menu: States) => [STATE.selected, STATE.expanded].some((state) => hasState(menu, state));

function inDocumentOrder(one: number[], other: number[]): number {
  const depth = one.findIndex((index, at) => index !== other[at]);
  return depth < 0 || depth >= other.length ? one.length - other.length : one[depth]! - other[depth]!;
}

/**
 * Collection.GetMatches blocks the program until it has walked the whole branch, unless enough has matched. So a
 * rule that matches everything measures the branch first. Null for a large one.
 */
async function searchIfSmall(ref: Ref, { roles = [], states = [] }: Wanted, budget: Budget) {
  const find = (states: readonly number[], roles: readonly number[]) =>
    budget.spend(() => matchesIn(ref, { states, roles, limit: SMALL_BRANCH }));
  const all = await find([], []).catch(() => null);
  if (!all || all.length >= SMALL_BRANCH) return null;
  return all.length === 0 ? all : find([STATE.showing, ...states], roles);
}
