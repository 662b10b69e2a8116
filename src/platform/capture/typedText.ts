/**
 * What `after` holds between the parts that it has in common with `before`. When that is less than was typed,
 * `before` was read too late and the first letters are in it already.
 */
export function insertedText(before: string, after: string, typed = 0): string {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  const stop = after.length - end;
  return after.slice(Math.max(0, Math.min(start, stop - typed)), stop);
}

/** Whether `after` is `before` with something added within a line, as more typing makes it. */
export function isTypedOn(before: string, after: string): boolean {
  const added = insertedText(before, after);
  return after.length === before.length + added.length && !added.includes('\n');
}
