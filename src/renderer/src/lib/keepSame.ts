type Members = Record<string, unknown>;

/**
 * The new value, with the old objects in place of everything inside it that holds the same. Views then draw
 * only what really changed, and histories share what did not. Members of a list are told by their ids.
 */
export function keepSame<T>(old: unknown, now: T): T {
  if (old === now || !isObject(old) || !isObject(now) || Array.isArray(old) !== Array.isArray(now))
    return now;
  const before = Array.isArray(old) && hasIds(now) ? byId(old) : old;
  const kept = (Array.isArray(now) ? [] : {}) as Members;
  let same = Object.keys(old).length === Object.keys(now).length;
  for (const key of Object.keys(now)) {
    const value = (now as Members)[key];
    kept[key] = keepSame(before === old ? old[key] : before[(value as { id: string }).id], value);
    same &&= kept[key] === old[key] && key in old;
  }
  return (same ? old : kept) as T;
}

/** Whether both hold the same, down to the order of lists. */
export const isSame = (a: unknown, b: unknown) => keepSame(a, b) === a;

function isObject(value: unknown): value is Members {
  return typeof value === 'object' && value !== null;
}

export function hasIds(list: unknown): list is { id: string }[] {
  return Array.isArray(list) && list.every((member) => isObject(member) && typeof member.id === 'string');
}

function byId(list: unknown[]): Members {
  return Object.fromEntries(list.filter(isObject).map((member) => [member.id, member]));
}
