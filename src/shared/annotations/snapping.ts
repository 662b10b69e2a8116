import type { Point, Rect } from '../geometry';

/** A line to show across the whole picture, upright at `x` or level at `y`. */
export type SnapGuide = { x: number } | { y: number };

interface Snap {
  dx: number;
  dy: number;
  guides: SnapGuide[];
}

const linesAcross = (r: Rect) => [r.x, r.x + r.width / 2, r.x + r.width];
const linesDown = (r: Rect) => [r.y, r.y + r.height / 2, r.y + r.height];

interface Pull {
  by: number;
  line: number;
}

/** The shortest way from a line of `moving` to one of its neighbours'; of equal ones the first found. */
function nearest(
  moving: Rect,
  others: readonly Rect[],
  linesOf: (r: Rect) => number[],
  threshold: number,
): Pull | null {
  let best: Pull | null = null;
  for (const other of others)
    for (const from of linesOf(moving))
      for (const line of linesOf(other)) {
        const by = line - from;
        if (Math.abs(by) <= threshold && (!best || Math.abs(by) < Math.abs(best.by))) best = { by, line };
      }
  return best;
}

/** Pulls a dragged box to the edges and middles of its neighbours, each axis on its own. */
export function snap(moving: Rect, others: readonly Rect[], threshold: number): Snap {
  const x = nearest(moving, others, linesAcross, threshold);
  const y = nearest(moving, others, linesDown, threshold);
  return {
    dx: x?.by ?? 0,
    dy: y?.by ?? 0,
    guides: [...(x ? [{ x: x.line }] : []), ...(y ? [{ y: y.line }] : [])],
  };
}

/** Turns `end` round `start` onto the nearest multiple of 45 degrees. */
export function snapAngle(start: Point, end: Point): Point {
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const eighth = Math.PI / 4;
  const angle = Math.round(Math.atan2(dy, dx) / eighth) * eighth;
  const length = Math.hypot(dx, dy);
  return { x: start.x + length * Math.cos(angle), y: start.y + length * Math.sin(angle) };
}
