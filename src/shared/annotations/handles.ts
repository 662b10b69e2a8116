import type { Point, Rect } from '../geometry';

/** Corners and edge middles, clockwise from the top-left. */
export const HANDLES = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const;
export type Handle = (typeof HANDLES)[number];

/** Which way a handle pulls on each axis: -1 to the start, 1 to the end, 0 not at all. */
function pull(h: Handle): { across: -1 | 0 | 1; down: -1 | 0 | 1 } {
  return {
    across: h.includes('w') ? -1 : h.includes('e') ? 1 : 0,
    down: h.includes('n') ? -1 : h.includes('s') ? 1 : 0,
  };
}

export function handlePoint(r: Rect, h: Handle): Point {
  const { across, down } = pull(h);
  return { x: r.x + (r.width * (across + 1)) / 2, y: r.y + (r.height * (down + 1)) / 2 };
}

function dragged(start: number, length: number, direction: number, pointer: number): number {
  if (direction === 0) return length;
  return direction > 0 ? pointer - start : start + length - pointer;
}

/** The side opposite the handle stays put; an axis the handle doesn't pull on grows from its middle. */
function anchored(start: number, length: number, direction: number, next: number): number {
  return start + ((length - next) * (1 - direction)) / 2;
}

/**
 * The rectangle after dragging a handle to the pointer. It stops at the minimum instead of turning over
 * when the pointer passes the opposite side.
 */
export function resizeRect(
  r: Rect,
  h: Handle,
  pointer: Point,
  keepProportions: boolean,
  minimum: number,
): Rect {
  const { across, down } = pull(h);
  let width = dragged(r.x, r.width, across, pointer.x);
  let height = dragged(r.y, r.height, down, pointer.y);
  if (keepProportions && r.width > 0 && r.height > 0) {
    const [sx, sy] = [width / r.width, height / r.height];
    const wanted = across && down ? Math.max(sx, sy) : across ? sx : sy;
    const scale = Math.max(wanted, minimum / Math.min(r.width, r.height));
    width = r.width * scale;
    height = r.height * scale;
  }
  width = Math.max(minimum, width);
  height = Math.max(minimum, height);
  return {
    x: anchored(r.x, r.width, across, width),
    y: anchored(r.y, r.height, down, height),
    width,
    height,
  };
}
