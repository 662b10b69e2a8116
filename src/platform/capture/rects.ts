import { intersect as partOfBoth, unionRects } from '@shared/rects';
import type { PhysicalPoint, PhysicalRect } from '../types';

/** Null also where that has no size: programs tell many parts without one. */
export function intersect(a: PhysicalRect, b: PhysicalRect): PhysicalRect | null {
  const part = partOfBoth(a, b);
  return part && part.width > 0 && part.height > 0 ? part : null;
}

/** Whether this pixel belongs to the area: the right and the lower edge lie outside. */
export function holds(rect: PhysicalRect, { x, y }: PhysicalPoint): boolean {
  return x >= rect.x && y >= rect.y && x < rect.x + rect.width && y < rect.y + rect.height;
}

/** In place and size together. */
export function difference(a: PhysicalRect, b: PhysicalRect): number {
  return Math.hypot(a.x - b.x, a.y - b.y, a.width - b.width, a.height - b.height);
}

/** Fewer rectangles that cover the same: neighbours become one where that adds next to nothing. */
export function joinNeighbours(rects: readonly PhysicalRect[], mostAdded: number): PhysicalRect[] {
  const size = ({ width, height }: PhysicalRect) => width * height;
  const joined: PhysicalRect[] = [];
  for (const rect of rects) {
    const index = joined.findIndex(
      (other) => size(unionRects([other, rect])) - size(other) - size(rect) <= mostAdded,
    );
    if (index < 0) joined.push(rect);
    else joined[index] = unionRects([joined[index]!, rect]);
  }
  return joined;
}

/** A whole pixel. */
export function centerOf({ x, y, width, height }: PhysicalRect): PhysicalPoint {
  return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) };
}
