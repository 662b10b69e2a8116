import type { Point, Rect, Size } from './geometry';

/** The same area with its corner at the top-left and no negative side. */
function normalizeRect(r: Rect): Rect {
  return {
    x: Math.min(r.x, r.x + r.width),
    y: Math.min(r.y, r.y + r.height),
    width: Math.abs(r.width),
    height: Math.abs(r.height),
  };
}

export function rectFromPoints(a: Point, b: Point): Rect {
  return normalizeRect({ x: a.x, y: a.y, width: b.x - a.x, height: b.y - a.y });
}

export function growRect(r: Rect, by: number): Rect {
  return { x: r.x - by, y: r.y - by, width: r.width + 2 * by, height: r.height + 2 * by };
}

export function centerOf(r: Rect): Point {
  return { x: r.x + r.width / 2, y: r.y + r.height / 2 };
}

export function squareAround({ x, y }: Point, side: number): Rect {
  return { x: x - side / 2, y: y - side / 2, width: side, height: side };
}

export function unionRects(list: readonly [Rect, ...Rect[]]): Rect;
export function unionRects(list: readonly Rect[]): Rect | null;
export function unionRects(list: readonly Rect[]): Rect | null {
  if (list.length === 0) return null;
  const x = Math.min(...list.map((r) => r.x));
  const y = Math.min(...list.map((r) => r.y));
  const right = Math.max(...list.map((r) => r.x + r.width));
  const bottom = Math.max(...list.map((r) => r.y + r.height));
  return { x, y, width: right - x, height: bottom - y };
}

/** Rectangles that only touch along an edge do not intersect. */
export function rectsIntersect(a: Rect, b: Rect): boolean {
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

/** The edges count as inside. */
export function rectContains(r: Rect, p: Point, pad = 0): boolean {
  return p.x >= r.x - pad && p.x <= r.x + r.width + pad && p.y >= r.y - pad && p.y <= r.y + r.height + pad;
}

/** The area that both cover, or null. */
export function intersect<R extends Rect>(a: R, b: R): Rect | null {
  if (!rectsIntersect(a, b)) return null;
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const right = Math.min(a.x + a.width, b.x + b.width);
  const bottom = Math.min(a.y + a.height, b.y + b.height);
  return { x, y, width: right - x, height: bottom - y };
}

/** Whether the inner rectangle lies wholly in the outer one; the edges count as inside. */
export function covers<R extends Rect>(outer: R, inner: R): boolean {
  return (
    inner.x >= outer.x &&
    inner.y >= outer.y &&
    inner.x + inner.width <= outer.x + outer.width &&
    inner.y + inner.height <= outer.y + outer.height
  );
}

export function roundRect({ x, y, width, height }: Rect): Rect {
  return { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) };
}

/** Every pixel that the rectangle touches. */
export function wholePixels({ x, y, width, height }: Rect): Rect {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  return { x: left, y: top, width: Math.ceil(x + width) - left, height: Math.ceil(y + height) - top };
}

export function sameRect(a: Rect | null, b: Rect | null): boolean {
  return a?.x === b?.x && a?.y === b?.y && a?.width === b?.width && a?.height === b?.height;
}

/** The nearest position at which a box of this size lies inside the area, or starts where the area does. */
export function heldInside(r: Rect, area: Size): Rect {
  const x = Math.max(0, Math.min(r.x, area.width - r.width));
  const y = Math.max(0, Math.min(r.y, area.height - r.height));
  return { x, y, width: r.width, height: r.height };
}

/** Whether the word or letter `next` may stand in the line below these. */
function isBelow(line: readonly Rect[], next: Rect): boolean {
  const [first, last] = [line[0], line.at(-1)];
  if (!first || !last) return false;
  const height = Math.max(first.height, last.height, next.height);
  const drop = next.y + next.height / 2 - last.y - last.height / 2;
  return drop > 0.6 * height && drop < 2.4 * height;
}

/** Whether the words or letters `below` may be the next line of the same paragraph, or of the same cell in a table. */
export function isNextLine(line: readonly Rect[], [next]: readonly Rect[]): boolean {
  const [first, last] = [line[0], line.at(-1)];
  if (!first || !last || !next || !isBelow(line, next)) return false;
  return Math.abs(next.x - first.x) <= 3 * Math.max(first.height, last.height, next.height);
}
