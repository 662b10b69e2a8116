/**
 * The new list, with the old object in place of each record that holds the same. Views then draw only what
 * really changed. When nothing did, it is the old list itself.
 */
export function keepSame<T extends { id: string }>(old: T[], now: T[]): T[] {
  const known = new Map(old.map((record) => [record.id, record]));
  const kept = now.map((record) => {
    const before = known.get(record.id);
    return before && JSON.stringify(before) === JSON.stringify(record) ? before : record;
  });
  return kept.length === old.length && kept.every((record, place) => record === old[place]) ? old : kept;
}
