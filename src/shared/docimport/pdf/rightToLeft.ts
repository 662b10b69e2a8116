// Chromium, for one, writes right-to-left text from the left end of the line.
const RIGHT_TO_LEFT = /[\p{sc=Arab}\p{sc=Hebr}]/gu;
const LETTER = /\p{L}/gu;

const count = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;

/** Puts the pieces of a line in the order of their places. */
export function inReadingDirection<T extends { x: number; text: string }>(runs: T[]): T[] {
  const text = runs.map((run) => run.text).join('');
  if (count(text, RIGHT_TO_LEFT) * 2 <= count(text, LETTER)) return runs.toSorted((a, b) => a.x - b.x);
  const ordered: T[] = [];
  // Where the words of another script began; these go on from left to right.
  let foreign = 0;
  for (const run of runs.toSorted((a, b) => b.x - a.x)) {
    const isForeign = /[\p{L}\d]/u.test(run.text) && !count(run.text, RIGHT_TO_LEFT);
    if (!isForeign && run.text.trim()) foreign = ordered.length + 1;
    ordered.splice(foreign, 0, run);
  }
  return ordered;
}
