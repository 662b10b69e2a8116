import type { PhysicalPoint, PhysicalRect, Size } from '../geometry';
import { rectContains } from '../rects';

/** Equal buttons can differ by a pixel. */
const SAME_SIZE = 0.1;

/**
 * Of several controls with the right name, the one whose size is closest to the recorded one, and of equal ones the one that
 * is the least far away from the recorded place.
 */
export function pickTarget<C extends { bounds: PhysicalRect; away?: number }>(
  candidates: readonly C[],
  recordedSize: Size | null,
): C | null {
  const shown = candidates.filter(({ bounds }) => bounds.width > 0 && bounds.height > 0);
  const score = ({ bounds }: C) =>
    recordedSize
      ? Math.abs(Math.log(bounds.width / recordedSize.width)) +
        Math.abs(Math.log(bounds.height / recordedSize.height))
      : 0;
  const best = Math.min(...shown.map(score));
  const [first, ...others] = shown.filter((one) => score(one) <= best + SAME_SIZE);
  if (!first) return null;
  return others.reduce((nearest, next) => ((next.away ?? 0) < (nearest.away ?? 0) ? next : nearest), first);
}

export function hitsTarget(bounds: PhysicalRect, point: PhysicalPoint, pad = 6): boolean {
  return rectContains(bounds, point, pad);
}
