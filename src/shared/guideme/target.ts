import type { PhysicalPoint, PhysicalRect, Size } from '../geometry';
import { rectContains } from '../rects';

/** Of several controls with the right name, the one whose size is closest to the recorded one. */
export function pickTarget<C extends { bounds: PhysicalRect }>(
  candidates: readonly C[],
  recordedSize: Size | null,
): C | null {
  const [first, ...others] = candidates.filter(({ bounds }) => bounds.width > 0 && bounds.height > 0);
  if (!first || !recordedSize) return first ?? null;
  const score = ({ bounds }: C) =>
    Math.abs(Math.log(bounds.width / recordedSize.width)) +
    Math.abs(Math.log(bounds.height / recordedSize.height));
  return others.reduce((best, next) => (score(next) < score(best) ? next : best), first);
}

export function hitsTarget(bounds: PhysicalRect, point: PhysicalPoint, pad = 6): boolean {
  return rectContains(bounds, point, pad);
}
