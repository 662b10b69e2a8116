/** Some scripts have no blanks between words: there each letter counts as one. */
export const WORDS = /(?:(?![\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Thai}])[\p{L}\p{M}\p{N}])+|\s+|./gsu;

export const isWord = (text: string) => /[\p{L}\p{N}]/u.test(text);

const MOST_COMPARED = 4_000_000;

/**
 * The places of parts that are the same ones on both sides, in their order: as many and as much alike as can be.
 * `likeness` is 0 when one part can't have become the other.
 */
export function pairs<Part>(
  old: readonly Part[],
  now: readonly Part[],
  isSame: (part: Part, next: Part) => boolean,
  likeness: (part: Part, next: Part) => number,
): (readonly [number, number])[] {
  const shorter = Math.min(old.length, now.length);
  let same = 0;
  while (same < shorter && isSame(old[same]!, now[same]!)) same++;
  let rest = 0;
  while (rest < shorter - same && isSame(old.at(-1 - rest)!, now.at(-1 - rest)!)) rest++;
  // The full stop of a sentence is not the one of the sentence that was added behind it.
  while (rest > 0 && likeness(old.at(-rest)!, now.at(-rest)!) === 1) rest--;
  const lengths = [old.length - same - rest, now.length - same - rest] as const;
  // What lies between counts as changed when comparing it would take long.
  const [height, width] = lengths[0] * lengths[1] > MOST_COMPARED ? [0, 0] : lengths;

  const alike = (row: number, column: number) => likeness(old[same + row]!, now[same + column]!);
  const best = Array.from({ length: height + 1 }, () => new Uint32Array(width + 1));
  for (let row = height - 1; row >= 0; row--)
    for (let column = width - 1; column >= 0; column--) {
      const both = alike(row, column);
      const paired = both && both + best[row + 1]![column + 1]!;
      best[row]![column] = Math.max(paired, best[row + 1]![column]!, best[row]![column + 1]!);
    }
  const found: [number, number][] = [];
  for (let row = 0, column = 0; row < height && column < width; ) {
    const most = best[row]![column]!;
    const both = alike(row, column);
    // Where words are repeated, the first one is the same: what is added to a text mostly follows it.
    if (both && most === both + best[row + 1]![column + 1]!) found.push([same + row++, same + column++]);
    else if (most === best[row + 1]![column]) row++;
    else column++;
  }
  const at = (start: [number, number], count: number) =>
    Array.from({ length: count }, (_, index) => [start[0] + index, start[1] + index] as const);
  return [...at([0, 0], same), ...found, ...at([old.length - rest, now.length - rest], rest)];
}
