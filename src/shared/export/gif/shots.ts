import type { Rect, Size } from '../../geometry';
import type { Hotspot } from '../document';
import type { GifOptions } from '../options';
import { num } from '../safeValues';

const ZOOM = 2.2;
const ZOOM_FRAMES = 4;
const MOVE_MS = 70;
const BEFORE_ZOOM_MS = 900;
/** The zoom shows at least this many times the hotspot. */
const ROOM = 2.4;

/** The part of a picture to zoom to, in its pixels and in the shape of `aspect`. */
export function zoomBox(hotspot: Hotspot, { width: w, height: h }: Size, aspect: number): Rect {
  const wanted = Math.max(w / ZOOM, ROOM * hotspot.width * w, ROOM * hotspot.height * h * aspect);
  const width = Math.min(wanted, w, h * aspect);
  const height = width / aspect;
  return {
    x: num((hotspot.x + hotspot.width / 2) * w - width / 2, 0, w - width),
    y: num((hotspot.y + hotspot.height / 2) * h - height / 2, 0, h - height),
    width,
    height,
  };
}

const ease = (t: number) => (t < 0.5 ? 2 * t ** 2 : 1 - (2 - 2 * t) ** 2 / 2);

/** The frames of one step: the part of the picture that each shows, and for how many milliseconds. */
export function stepShots(
  hotspot: Hotspot | null,
  { width, height }: Size,
  aspect: number,
  gif: GifOptions,
): { part: Rect; delay: number }[] {
  const whole = { x: 0, y: 0, width, height };
  const hold = gif.secondsPerStep * 1000;
  if (!gif.zoom || !hotspot) return [{ part: whole, delay: hold }];
  const box = zoomBox(hotspot, whole, aspect);
  const zooming = Array.from({ length: ZOOM_FRAMES }, (_, index) => {
    const share = ease((index + 1) / ZOOM_FRAMES);
    const at = (key: keyof Rect) => whole[key] + (box[key] - whole[key]) * share;
    const part = { x: at('x'), y: at('y'), width: at('width'), height: at('height') };
    return { part, delay: index + 1 < ZOOM_FRAMES ? MOVE_MS : hold };
  });
  return [{ part: whole, delay: Math.min(BEFORE_ZOOM_MS, 0.4 * hold) }, ...zooming];
}
