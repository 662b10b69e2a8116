import type { Hotspot } from '../document';
import { num } from '../safeValues';
import { easeSmooth } from './easing';
import { type Motion, motionOf } from './motion';
import { FADE, LEAD_IN } from './scenes';

export interface Camera {
  /** 1 fits the whole screenshot into the frame. */
  zoom: number;
  /** The point at the frame's centre, as shares of the screenshot. */
  cx: number;
  cy: number;
}

const WHOLE: Camera = { zoom: 1, cx: 0.5, cy: 0.5 };
/** A smaller zoom would look like a wobble. */
const LEAST_ZOOM = 1.08;

/** The shares of the frame's width and height that the fitted screenshot fills. */
function fit(imageAspect: number, frameAspect: number) {
  return { fitW: Math.min(1, imageAspect / frameAspect), fitH: Math.min(1, frameAspect / imageAspect) };
}

/** Moves the centre so that the screenshot keeps covering the frame. */
export function clampCamera({ zoom, cx, cy }: Camera, imageAspect: number, frameAspect: number): Camera {
  const { fitW, fitH } = fit(imageAspect, frameAspect);
  const within = (centre: number, filled: number) => {
    const span = Math.min(1, 1 / (zoom * filled));
    return num(centre, span / 2, 1 - span / 2);
  };
  return { zoom, cx: within(cx, fitW), cy: within(cy, fitH) };
}

export function zoomTarget(
  { x, y, width, height }: Hotspot,
  imageAspect: number,
  frameAspect: number,
  maxZoom = 2.6,
): Camera {
  const { fitW, fitH } = fit(imageAspect, frameAspect);
  const framing = (side: number, filled: number) => 0.45 / Math.max(2.2 * side, 0.05) / filled;
  const zoom = Math.max(1, Math.min(maxZoom, framing(width, fitW), framing(height, fitH)));
  return clampCamera({ zoom, cx: x + width / 2, cy: y + height / 2 }, imageAspect, frameAspect);
}

/** The zoom changes by a constant factor, and the centre follows the visible size. */
export function between(a: Camera, b: Camera, p: number): Camera {
  const zoom = a.zoom * (b.zoom / a.zoom) ** p;
  const range = 1 / b.zoom - 1 / a.zoom;
  const g = Math.abs(range) < 1e-9 ? p : (1 / zoom - 1 / a.zoom) / range;
  return { zoom, cx: a.cx + (b.cx - a.cx) * g, cy: a.cy + (b.cy - a.cy) * g };
}

/** The camera `local` seconds into a step's scene; `moving` is false while it rests. */
export function cameraAt(
  local: number,
  duration: number,
  hotspot: Hotspot | null,
  zoom: boolean,
  imageAspect: number,
  frameAspect: number,
  { amount, move, out }: Motion = motionOf({}),
): Camera & { moving: boolean } {
  const target = zoom && hotspot ? zoomTarget(hotspot, imageAspect, frameAspect, amount) : WHOLE;
  const arrive = LEAD_IN + move;
  const outStart = Math.max(arrive, duration - FADE - out);
  if (target.zoom < LEAST_ZOOM || local <= LEAD_IN || local >= outStart + out)
    return { ...WHOLE, moving: false };
  if (local < arrive)
    return { ...between(WHOLE, target, easeSmooth((local - LEAD_IN) / move)), moving: true };
  if (local <= outStart) return { ...target, moving: false };
  return { ...between(target, WHOLE, easeSmooth((local - outStart) / out)), moving: true };
}
