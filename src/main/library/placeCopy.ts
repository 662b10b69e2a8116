import { inPlace, type Lists, lift } from '@shared/applyOrder';
import { flatten, placementsFrom, selectionRoots, type TreeItem } from '@shared/steptree';

const listHolding = (lists: Lists, id: string) => [...lists.values()].find((list) => list.includes(id)) ?? [];

/** The lists without some steps. What is nested under these takes their place. */
export function without(lists: Lists, gone: ReadonlySet<string>): Lists {
  const stays = (id: string) => !gone.has(id);
  return new Map([...lift(lists, stays)].map(([parent, list]) => [parent, list.filter(stays)]));
}

const cloned = (lists: Lists): Lists => new Map([...lists].map(([parent, list]) => [parent, [...list]]));

/**
 * The order of a guide after its linked copy has changed from the steps in `old` to those in `copy`. A step keeps its
 * place unless it has moved within the set since `before`, and else stands behind the one before it.
 */
export function placeCopy(
  guide: Lists,
  old: readonly string[],
  before: Lists,
  copy: readonly TreeItem[],
): Lists {
  const ids = new Set(copy.map(({ id }) => id));
  const gone = new Set(old.filter((id) => !ids.has(id)));
  const outline = flatten(copy);
  const siblingsOf = (parent: string | null) =>
    outline.flatMap(({ id, parentId }) => (parentId === parent ? id : []));
  const now: Lists = new Map([null, ...ids].map((parent) => [parent, siblingsOf(parent)]));
  const there = new Set([...guide.values()].flat());
  const arrange = (settled: ReadonlySet<string>) => {
    const lists = cloned(guide);
    const [first] = selectionRoots(placementsFrom(guide), old);
    const start = listHolding(lists, first!);
    start.splice(start.indexOf(first!), 0, START);
    for (const { id, parentId } of outline) {
      if (settled.has(id)) continue;
      const from = listHolding(lists, id);
      if (from.length > 0) from.splice(from.indexOf(id), 1);
      const siblings = now.get(parentId)!;
      const previous = siblings[siblings.indexOf(id) - 1];
      const next = siblings.find((other) => settled.has(other));
      if (!previous && !next && parentId) lists.set(parentId, [id, ...(lists.get(parentId) ?? [])]);
      else {
        const beside = previous ?? next ?? START;
        const list = listHolding(lists, beside);
        list.splice(list.indexOf(beside) + Number(beside === previous), 0, id);
      }
    }
    return without(lists, new Set([START, ...gone]));
  };
  const result = arrange(inPlace(before, now, (id) => there.has(id)));
  // Somebody may have nested a step under one that now comes under it.
  const isWhole = placementsFrom(result).length === [...result.values()].flat().length;
  return isWhole ? result : arrange(new Set());
}

/** Marks where the copy begins. */
const START = '';
