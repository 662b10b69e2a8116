/** A stretch of a text that is much like a stretch of a value; ends are exclusive. */
export interface Alignment {
  start: number;
  end: number;
  from: number;
  to: number;
  /** Equal characters less those that differ or are missing. */
  score: number;
}

/** The stretches that are most alike (local alignment after Smith and Waterman). */
export function align(text: string, value: string): Alignment {
  const best = { start: 0, end: 0, from: 0, to: 0, score: 0 };
  // By the end of the stretch in the text: how good it is, and where it begins in both.
  const scores = new Int32Array(text.length + 1);
  const starts = Int32Array.from(scores.keys());
  const froms = new Int32Array(text.length + 1);
  for (let to = 1; to <= value.length; to++) {
    const char = value.charCodeAt(to - 1);
    let [score, start, from] = [0, 0, to - 1];
    froms[0] = to;
    for (let end = 1; end <= text.length; end++) {
      const paired = score + (text.charCodeAt(end - 1) === char ? 1 : -1);
      const missing = scores[end]! - 1;
      const added = scores[end - 1]! - 1;
      const [pairedStart, pairedFrom] = [start, from];
      [score, start, from] = [scores[end]!, starts[end]!, froms[end]!];
      if (paired > 0 && paired >= missing && paired >= added) {
        [scores[end], starts[end], froms[end]] = [paired, pairedStart, pairedFrom];
      } else if (missing > 0 && missing >= added) {
        scores[end] = missing;
      } else if (added > 0) {
        [scores[end], starts[end], froms[end]] = [added, starts[end - 1]!, froms[end - 1]!];
      } else {
        [scores[end], starts[end], froms[end]] = [0, end, to];
      }
      if (scores[end]! > best.score)
        Object.assign(best, { start: starts[end]!, end, from: froms[end]!, to, score: scores[end]! });
    }
  }
  return best;
}
