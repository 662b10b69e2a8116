import type { DipPoint, DipRect, Size } from '../geometry';

export const CARD_WIDTH = 340;
/** Room between a control and the ring around it. */
export const RING_GAP = 8;
/** The ring with its halo. */
export const RING_WIDTH = 7;
/** Of the card and of the halo's outer edge. */
export const CORNER_RADIUS = 12;

const MARGIN = 16;

/** What the overlay's page draws, in its own pixels. The window is cut to it. */
export interface GuideMeLayout {
  card: DipRect;
  /** The hole inside the ring; null while no control is highlighted. */
  spotlight: DipRect | null;
}

/** Below the target, else above it, else beside it; without a target in the bottom-right corner. */
export function cardPosition(target: DipRect | null, view: Size, card: Size, gap = 16): DipPoint {
  const lastX = view.width - card.width - MARGIN;
  const lastY = view.height - card.height - MARGIN;
  if (!target) return { x: lastX - MARGIN, y: lastY - MARGIN };
  const clampX = (x: number) => Math.max(MARGIN, Math.min(lastX, x));
  const clampY = (y: number) => Math.max(MARGIN, Math.min(lastY, y));

  const below = target.y + target.height + gap;
  if (below <= lastY) return { x: clampX(target.x), y: below };
  const above = target.y - gap - card.height;
  if (above >= MARGIN) return { x: clampX(target.x), y: above };
  const right = target.x + target.width + gap;
  return { x: right <= lastX ? right : clampX(target.x - gap - card.width), y: clampY(target.y) };
}
