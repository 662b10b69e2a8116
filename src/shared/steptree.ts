import type { Step, StepSettings } from './records';

/** The least the tree functions need of a step. */
export interface TreeItem {
  id: string;
  parentId: string | null;
  orderIndex: number;
}

export interface OutlineItem {
  id: string;
  parentId: string | null;
  depth: number;
  /** Dotted path such as "2.1"; empty for an unnumbered step. */
  number: string;
}

export interface Placement {
  id: string;
  parentId: string | null;
  orderIndex: number;
}

export type MoveTarget = { kind: 'before' | 'after' | 'inside'; id: string } | { kind: 'end' };

/** The ordered children of each parent; null is the top level and always there. */
type ChildLists = Map<string | null, string[]>;

type IsUnnumbered = (id: string) => boolean;

export function childrenOf(items: readonly TreeItem[]): ChildLists {
  const lists: ChildLists = new Map([[null, []]]);
  const parents = new Map<string, string | null>(items.map((item) => [item.id, null]));
  for (const { id, parentId } of items.toSorted((a, b) => a.orderIndex - b.orderIndex)) {
    const parent =
      parentId !== null && parents.has(parentId) && !isWithin(parentId, id, parents) ? parentId : null;
    parents.set(id, parent);
    const list = lists.get(parent);
    if (list) list.push(id);
    else lists.set(parent, [id]);
  }
  return lists;
}

/** Asked before a link is followed: stored links that form a circle would hide every step on it. */
function isWithin(id: string, ancestor: string, parents: ReadonlyMap<string, string | null>): boolean {
  for (let at: string | null = id; at !== null; at = parents.get(at) ?? null) {
    if (at === ancestor) return true;
  }
  return false;
}

/** Visits depth-first. Steps below an unnumbered one are numbered at its own level, from 1 again. */
function walk(
  lists: ChildLists,
  visit: (item: OutlineItem) => void,
  isUnnumbered: IsUnnumbered = () => false,
): void {
  const walkList = (parentId: string | null, depth: number, prefix: string) => {
    let count = 0;
    for (const id of lists.get(parentId) ?? []) {
      const number = isUnnumbered(id) ? '' : `${prefix}${++count}`;
      visit({ id, parentId, depth, number });
      walkList(id, depth + 1, number ? `${number}.` : prefix);
    }
  };
  walkList(null, 0, '');
}

export function flatten(items: readonly TreeItem[], isUnnumbered?: IsUnnumbered): OutlineItem[] {
  const outline: OutlineItem[] = [];
  walk(childrenOf(items), (item) => outline.push(item), isUnnumbered);
  return outline;
}

type NumberedStep = TreeItem & { settings: Pick<StepSettings, 'contentBlock'> };

export function flattenSteps(steps: readonly NumberedStep[]): OutlineItem[] {
  const blocks = new Set(steps.filter((step) => step.settings.contentBlock).map((step) => step.id));
  return flatten(steps, (id) => blocks.has(id));
}

/** The step and everything nested under it, in outline order. */
export function subtree(items: readonly TreeItem[], id: string): Set<string> {
  return subtreeIn(childrenOf(items), id);
}

function subtreeIn(lists: ChildLists, id: string, found = new Set<string>()): Set<string> {
  found.add(id);
  for (const child of lists.get(id) ?? []) subtreeIn(lists, child, found);
  return found;
}

export function placementsFrom(lists: ChildLists): Placement[] {
  const placements: Placement[] = [];
  walk(lists, ({ id, parentId }) => placements.push({ id, parentId, orderIndex: placements.length }));
  return placements;
}

function siblingsOf(items: readonly TreeItem[], id: string): string[] {
  return listHolding(childrenOf(items), id);
}

function listHolding(lists: ChildLists, id: string): string[] {
  for (const list of lists.values()) if (list.includes(id)) return list;
  return [];
}

/** The selected steps without a selected ancestor, in outline order: the others travel with them. */
export function selectionRoots(items: readonly TreeItem[], ids: Iterable<string>): string[] {
  const selected = new Set(ids);
  const covered = new Set<string | null>();
  const roots: string[] = [];
  for (const { id, parentId } of flatten(items)) {
    if (covered.has(parentId)) covered.add(id);
    else if (selected.has(id)) {
      covered.add(id);
      roots.push(id);
    }
  }
  return roots;
}

/** New places for every step, the selected ones with their substeps arriving as one run. */
export function moveSteps(
  items: readonly TreeItem[],
  ids: Iterable<string>,
  target: MoveTarget,
): Placement[] {
  const roots = selectionRoots(items, ids);
  const lists = childrenOf(items);
  if (roots.length === 0) return placementsFrom(lists);
  if (target.kind !== 'end') {
    if (roots.some((root) => subtreeIn(lists, root).has(target.id))) {
      throw new Error('Steps cannot be moved into themselves');
    }
    if (!items.some((item) => item.id === target.id)) throw new Error(`Step not found: ${target.id}`);
  }

  const moving = new Set(roots);
  for (const [parent, list] of lists) {
    lists.set(
      parent,
      list.filter((id) => !moving.has(id)),
    );
  }
  if (target.kind === 'end' || target.kind === 'inside') {
    const parent = target.kind === 'end' ? null : target.id;
    lists.set(parent, [...(lists.get(parent) ?? []), ...roots]);
  } else {
    const list = listHolding(lists, target.id);
    list.splice(list.indexOf(target.id) + (target.kind === 'after' ? 1 : 0), 0, ...roots);
  }
  return placementsFrom(lists);
}

export function indentSteps(items: readonly TreeItem[], ids: Iterable<string>): Placement[] | null {
  const roots = selectionRoots(items, ids);
  const parent = unselectedNeighbour(items, roots, -1);
  return parent === undefined ? null : moveSteps(items, roots, { kind: 'inside', id: parent });
}

export function outdentSteps(items: readonly TreeItem[], ids: Iterable<string>): Placement[] | null {
  const roots = selectionRoots(items, ids);
  const stored = new Map(items.map((item) => [item.id, item.parentId]));
  const [parent, ...others] = new Set(roots.map((root) => stored.get(root)));
  return parent && others.length === 0 ? moveSteps(items, roots, { kind: 'after', id: parent }) : null;
}

export function shiftSteps(
  items: readonly TreeItem[],
  ids: Iterable<string>,
  direction: -1 | 1,
): Placement[] | null {
  const roots = selectionRoots(items, ids);
  const siblings = new Set(roots[0] === undefined ? [] : siblingsOf(items, roots[0]));
  if (!roots.every((root) => siblings.has(root))) return null;
  const neighbour = unselectedNeighbour(items, roots, direction);
  if (neighbour === undefined) return null;
  return moveSteps(items, roots, { kind: direction < 0 ? 'before' : 'after', id: neighbour });
}

/** The nearest sibling above the first or below the last root that does not move itself. */
function unselectedNeighbour(
  items: readonly TreeItem[],
  roots: readonly string[],
  direction: -1 | 1,
): string | undefined {
  const edge = direction < 0 ? roots[0] : roots.at(-1);
  if (edge === undefined) return undefined;
  const siblings = siblingsOf(items, edge);
  const at = siblings.indexOf(edge);
  return direction < 0
    ? siblings.slice(0, at).findLast((id) => !roots.includes(id))
    : siblings.slice(at + 1).find((id) => !roots.includes(id));
}

type ExportableStep = TreeItem & Pick<Step, 'deletedAt' | 'skipped'>;

/** The live steps that neither are skipped nor lie under a skipped one, in input order. */
export function exportableSteps<T extends ExportableStep>(steps: readonly T[]): T[] {
  const live = steps.filter((step) => step.deletedAt === null);
  const skipped = new Set(live.filter((step) => step.skipped).map((step) => step.id));
  const hidden = new Set<string | null>();
  for (const { id, parentId } of flatten(live)) if (skipped.has(id) || hidden.has(parentId)) hidden.add(id);
  return live.filter((step) => !hidden.has(step.id));
}
