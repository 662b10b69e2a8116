import { hasIds, isObject, keepSame, type Members } from './keepSame';

/**
 * What `now` becomes when the change that led from `from` to `to` is made to it: whatever the change left alone
 * stays as it is now. Members of a list are told by their ids.
 */
export function mergeChange<T>(from: T, to: T, now: T): T {
  if (keepSame(from, to) === from) return now;
  if (hasIds(from) && hasIds(to) && hasIds(now)) return mergeLists(from, to, now) as T;
  if (![from, to, now].every((value) => isObject(value) && !Array.isArray(value))) return to;
  const [before, after, present] = [from, to, now] as [Members, Members, Members];
  return Object.fromEntries(
    Object.keys(after).map((key) => [key, mergeChange(before[key], after[key], present[key])]),
  ) as T;
}

type Member = { id: string };

function mergeLists(from: Member[], to: Member[], now: Member[]): Member[] {
  const memberOf = (list: Member[], id: string) => list.find((member) => member.id === id);
  const merged = to.flatMap((member) => {
    const before = memberOf(from, member.id);
    if (!before) return member;
    const present = memberOf(now, member.id);
    return present ? mergeChange(before, member, present) : [];
  });
  return [...merged, ...now.filter(({ id }) => !memberOf(from, id) && !memberOf(to, id))];
}
