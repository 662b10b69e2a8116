import type { PhysicalPoint, PhysicalRect } from '../types';

/** What two areas share, or null when they only touch. */
export function intersect(a: PhysicalRect, b: PhysicalRect): PhysicalRect | null {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const width = Math.min(a.x + a.width, b.x + b.width) - x;
  const height = Math.min(a.y + a.height, b.y + b.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}

export function holds(rect: PhysicalRect, { x, y }: PhysicalPoint): boolean {
  return x >= rect.x && y >= rect.y && x < rect.x + rect.width && y < rect.y + rect.height;
}

export function covers(outer: PhysicalRect, inner: PhysicalRect): boolean {
  return (
    inner.x >= outer.x &&
    inner.y >= outer.y &&
    inner.x + inner.width <= outer.x + outer.width &&
    inner.y + inner.height <= outer.y + outer.height
  );
}

/** In place and size together. */
export function difference(a: PhysicalRect, b: PhysicalRect): number {
  return Math.hypot(a.x - b.x, a.y - b.y, a.width - b.width, a.height - b.height);
}

export function inset({ x, y, width, height }: PhysicalRect, by: number): PhysicalRect {
  return { x: x + by, y: y + by, width: width - 2 * by, height: height - 2 * by };
}

export function union(a: PhysicalRect, b: PhysicalRect): PhysicalRect {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return {
    x,
    y,
    width: Math.max(a.x + a.width, b.x + b.width) - x,
    height: Math.max(a.y + a.height, b.y + b.height) - y,
  };
}

/** Fewer rectangles that cover the same: neighbours become one where that adds next to nothing. */
export function joinNeighbours(rects: readonly PhysicalRect[], mostAdded: number): PhysicalRect[] {
  const size = ({ width, height }: PhysicalRect) => width * height;
  const joined: PhysicalRect[] = [];
  for (const rect of rects) {
    const index = joined.findIndex(
      (other) => size(union(other, rect)) - size(other) - size(rect) <= mostAdded,
    );
    if (index < 0) joined.push(rect);
    else joined[index] = union(joined[index]!, rect);
  }
  return joined;
}

export function centerOf({ x, y, width, height }: PhysicalRect): PhysicalPoint {
  return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) };
}
