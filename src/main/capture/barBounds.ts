import type { DipRect } from '@shared/geometry';
import { rectsIntersect } from '@shared/rects';

const BAR_SIZE = { width: 680, height: 56 };
const EDGE = 12;

/** The control bar stands at the top of the work area, or at the bottom when it would cover the region. */
export function barBounds(workArea: DipRect, region: DipRect | null): DipRect {
  const x = Math.round(workArea.x + (workArea.width - BAR_SIZE.width) / 2);
  const top = { x, y: workArea.y + EDGE, ...BAR_SIZE };
  if (!region || !rectsIntersect(region, top)) return top;
  return { ...top, y: workArea.y + workArea.height - BAR_SIZE.height - EDGE };
}
