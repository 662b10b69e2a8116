import type { PhysicalPoint, PhysicalRect, Size } from '../geometry';
import { rectContains } from '../rects';

/** Equal buttons can differ by a pixel. */
const SAME_SIZE = 0.1;

/** Of several controls with the right name, those of the size that is closest to the recorded one. */
export function sameSized<C extends { bounds: PhysicalRect }>(
  candidates: readonly C[],
  recordedSize: Size | null,
): C[] {
  const shown = candidates.filter(({ bounds }) => bounds.width > 0 && bounds.height > 0);
  const score = ({ bounds }: C) =>
    recordedSize
      ? Math.abs(Math.log(bounds.width / recordedSize.width)) +
        Math.abs(Math.log(bounds.height / recordedSize.height))
      : 0;
  const best = Math.min(...shown.map(score));
  return shown.filter((one) => score(one) <= best + SAME_SIZE);
}

export function hitsTarget(bounds: PhysicalRect, point: PhysicalPoint, pad = 6): boolean {
  return rectContains(bounds, point, pad);
}
