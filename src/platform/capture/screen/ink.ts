import type { PhysicalRect } from '../../types';
import { intersect } from '../rects';
import { hasEdges, type Patch, patchOf } from './patch';
import type { Pixels } from './pixels';
import type { Run } from './textPlace';

/** Tells whether parts of an area of the screen show more than a plain colour. The first question grabs the area. */
export function inkIn(area: PhysicalRect): (part: PhysicalRect) => Promise<boolean> {
  let grabbed: Promise<Patch | null> | undefined;
  return async (part) => {
    grabbed ??= patchOf(area);
    const patch = await grabbed;
    const seen = patch && intersect(part, patch.area);
    return seen !== null && hasEdges(patch!, seen);
  };
}

/** A column of faint ink at the side of a letter counts as blank. */
const FAINT = 0.4;
/** By how much the background may change from row to row. */
const GRADIENT = 40;

/** The runs of pixel columns in which a line of text has ink, counted from its left edge. */
export function inkedColumns({ width, height, data }: Pixels): Run[] {
  const rows = Array.from({ length: height }, (_, y) =>
    Array.from({ length: width }, (_, x) => data[(y * width + x) * 4 + 1]!),
  );
  const paper = commonest(rows.flat());
  // An underline would join all words.
  const lettered = rows
    .map((row) => ({ row, own: commonest(row) }))
    .filter(({ own }) => Math.abs(own - paper) <= GRADIENT);
  const ink = rows[0]!.map((_, x) => Math.max(0, ...lettered.map(({ row, own }) => Math.abs(row[x]! - own))));
  const faint = FAINT * Math.max(...ink);
  const runs: Run[] = [];
  for (const [x, strength] of ink.entries()) {
    if (strength <= faint) continue;
    if (runs.at(-1)?.end === x) runs.at(-1)!.end++;
    else runs.push({ start: x, end: x + 1 });
  }
  return runs;
}

function commonest(greys: readonly number[]): number {
  const counts = new Uint32Array(256);
  for (const grey of greys) counts[grey]!++;
  return counts.indexOf(Math.max(...counts));
}
