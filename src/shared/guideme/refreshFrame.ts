import type { ImagePoint, ImageRect, PhysicalPoint, PhysicalRect, Point, Size } from '../geometry';
import { roundRect } from '../rects';

/** A screenshot this close to the monitor's size showed the whole monitor. */
const SIZE_TOLERANCE = 2;

/** Where a step's action took place. */
export interface Anchors<P extends Point = Point, R extends Point = Point> {
  click: P | null;
  element: R | null;
}

/** How far the action has moved: by the control when both know it, else by the click. */
export function anchorShift(from: Anchors, to: Anchors): Point | null {
  const between = (a: Point | null, b: Point | null) => a && b && { x: b.x - a.x, y: b.y - a.y };
  return between(from.element, to.element) ?? between(from.click, to.click);
}

/** Moved inside the area, in each direction in which that has room for it. */
function inside(frame: PhysicalRect, area: PhysicalRect): PhysicalRect {
  const held = (at: number, size: number, start: number, room: number) =>
    room < size ? at : Math.max(start, Math.min(at, start + room - size));
  return {
    ...frame,
    x: held(frame.x, frame.width, area.x, area.width),
    y: held(frame.y, frame.height, area.y, area.height),
  };
}

/**
 * The part of the screen that shows the control where the old screenshot showed it. It stays inside the window, where it
 * would otherwise show a strip of what is behind.
 */
export function refreshFrame(
  old: Size & Anchors<ImagePoint, ImageRect>,
  monitor: PhysicalRect,
  now: Anchors<PhysicalPoint, PhysicalRect>,
  window: PhysicalRect | null,
): PhysicalRect {
  const spare = [monitor.width - old.width, monitor.height - old.height];
  const whole = spare.every((room) => room <= SIZE_TOLERANCE) || spare.some((room) => room <= 0);
  const corner = anchorShift(old, now);
  if (whole || !corner) return monitor;
  const frame = { ...corner, width: old.width, height: old.height };
  return roundRect(inside(window ? inside(frame, window) : frame, monitor));
}
