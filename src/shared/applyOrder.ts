/** The ids of nested members by parent; those at the top are under null. */
export type Lists = Map<string | null, string[]>;

type Test = (id: string) => boolean;

/**
 * The present order with the difference between two earlier ones applied: members that came, went or moved.
 * What was moved since stays where it is, and what is nested under a member that goes takes its place.
 */
export function applyOrder(from: Lists, to: Lists, present: Lists, exists: Test = () => true): Lists {
  const [before, after, now] = [membersOf(from), membersOf(to), membersOf(present)];
  const isThere = (id: string) =>
    before.has(id) === after.has(id) ? now.has(id) : after.has(id) && exists(id);
  const [start, end, lists] = [lift(from, isThere), lift(to, isThere), lift(present, isThere)];
  const settled = inPlace(start, end, isThere);
  const unmoved = inPlace(start, lists, isThere);
  const moves = (id: string) => now.has(id) && !settled.has(id) && unmoved.has(id);
  for (const [parent, siblings] of end) {
    // What has yet to move tells no place.
    const there = new Set(lists.get(parent)?.filter((id) => !moves(id)));
    for (const id of siblings.filter(isThere)) {
      if (now.has(id) && (!moves(id) || isUnder(lists, id, parent))) continue;
      for (const list of lists.values()) if (list.includes(id)) list.splice(list.indexOf(id), 1);
      const list = lists.get(parent) ?? [];
      list.splice(placeFor(id, siblings, list, there), 0, id);
      lists.set(parent, list);
      there.add(id);
    }
  }
  return new Map([...lists].map(([parent, list]) => [parent, list.filter(isThere)]));
}

const membersOf = (lists: Lists) => new Set([...lists.values()].flat());

/** With the children of each parent that is not there in its place. */
export function lift(side: Lists, isThere: Test): Lists {
  const open = (list: string[]): string[] =>
    list.flatMap((id) => (isThere(id) || !side.has(id) ? id : open(side.get(id)!)));
  const parents = [...side.keys()].filter((parent) => parent === null || isThere(parent));
  return new Map(parents.map((parent) => [parent, open(side.get(parent)!)]));
}

function isUnder(lists: Lists, ancestor: string, id: string | null): boolean {
  return (lists.get(ancestor) ?? []).some((child) => child === id || isUnder(lists, child, id));
}

/**
 * As far behind the sibling before it as it was, but before the next that is still there: those between may have
 * been replaced.
 */
function placeFor(id: string, siblings: string[], list: string[], there: Set<string>): number {
  const place = siblings.indexOf(id);
  const previous = siblings.findLastIndex((other, at) => at < place && there.has(other));
  const next = siblings.find((other, at) => at > place && there.has(other));
  const latest = next === undefined ? list.length : list.indexOf(next);
  return Math.min(latest, list.indexOf(siblings[previous]!) + place - previous);
}

/** Those that kept their parent and their order among the siblings that count: as many as can be. */
export function inPlace(from: Lists, to: Lists, counts: Test): Set<string> {
  type Run = { id: string; place: number; before?: Run };
  const kept = new Set<string>();
  for (const [parent, list] of to) {
    const places = new Map(from.get(parent)?.map((id, place) => [id, place]));
    /** Of the runs of each length, the one that is the easiest to continue. */
    const runs: Run[] = [];
    for (const id of list.filter((id) => counts(id) && places.has(id))) {
      const place = places.get(id)!;
      const length = runs.findLastIndex((run) => run.place < place) + 1;
      runs[length] = { id, place, before: runs[length - 1] };
    }
    for (let run = runs.at(-1); run; run = run.before) kept.add(run.id);
  }
  return kept;
}
