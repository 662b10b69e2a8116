import type { ImagePoint, ImageRect, PhysicalPoint, PhysicalRect, Point, Size } from '../geometry';
import { heldInside, roundRect } from '../rects';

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

/** The part of the screen that shows the control where the old screenshot showed it. */
export function refreshFrame(
  old: Size & Anchors<ImagePoint, ImageRect>,
  monitor: PhysicalRect,
  now: Anchors<PhysicalPoint, PhysicalRect>,
): PhysicalRect {
  const spare = [monitor.width - old.width, monitor.height - old.height];
  const whole = spare.every((room) => room <= SIZE_TOLERANCE) || spare.some((room) => room <= 0);
  const corner = anchorShift(old, now);
  if (whole || !corner) return monitor;
  const { width, height } = old;
  const held = heldInside({ x: corner.x - monitor.x, y: corner.y - monitor.y, width, height }, monitor);
  return roundRect({ ...held, x: held.x + monitor.x, y: held.y + monitor.y });
}
