import type { Point, Rect } from '../geometry';

/** A line through points is stored as one flat list: x0, y0, x1, y1, and so on. */
type FlatPoints = readonly number[];

export function toPoints(flat: FlatPoints): Point[] {
  const points: Point[] = [];
  for (let i = 0; i + 1 < flat.length; i += 2)
    points.push({ x: flat[i] as number, y: flat[i + 1] as number });
  return points;
}

export function pointsBox(flat: FlatPoints): Rect {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y } of toPoints(flat)) {
    left = Math.min(left, x);
    right = Math.max(right, x);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
  }
  return left > right
    ? { x: 0, y: 0, width: 0, height: 0 }
    : { x: left, y: top, width: right - left, height: bottom - top };
}

export function distanceToSegment(p: Point, a: Point, b: Point): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const lengthSquared = dx * dx + dy * dy;
  const along = lengthSquared === 0 ? 0 : ((p.x - a.x) * dx + (p.y - a.y) * dy) / lengthSquared;
  const share = Math.min(1, Math.max(0, along));
  return Math.hypot(p.x - (a.x + share * dx), p.y - (a.y + share * dy));
}

/** Whether a line through the points passes `p` within `reach`. A single point is no line. */
export function passesNear(points: readonly Point[], p: Point, reach: number): boolean {
  return points.some((b, i) => i > 0 && distanceToSegment(p, points[i - 1] as Point, b) <= reach);
}

/** Drops points closer than `min` to the last kept one; the ends always stay. */
export function simplifyPoints(flat: FlatPoints, min = 2): number[] {
  if (flat.length <= 4) return [...flat];
  const points = toPoints(flat);
  let last = points[0] as Point;
  const kept = [last];
  points.slice(1).forEach((point, i, rest) => {
    if (i < rest.length - 1 && Math.hypot(point.x - last.x, point.y - last.y) < min) return;
    kept.push(point);
    last = point;
  });
  return kept.flatMap(({ x, y }) => [x, y]);
}
