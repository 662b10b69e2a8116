/** What `after` holds between the parts that it has in common with `before`. */
export function insertedText(before: string, after: string): string {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  return after.slice(start, after.length - end);
}

/** Whether `after` is `before` with something added within a line, as more typing makes it. */
export function isTypedOn(before: string, after: string): boolean {
  const added = insertedText(before, after);
  return after.length === before.length + added.length && !added.includes('\n');
}
