import type { PhysicalPoint, PhysicalRect } from '../../types';
import { covers } from '../rects';

/** How a program's own coordinates lie on the screen. */
export interface Placement {
  scale: number;
  x: number;
  y: number;
}

const AS_TOLD: Placement = { scale: 1, x: 0, y: 0 };

/**
 * Some programs count from their window's corner, and some in units of more than one pixel on dense screens.
 * Comparing what a program says about its window with where the window stands shows both.
 */
export function placementOf(told: PhysicalRect, real: PhysicalRect): Placement {
  if (told.width <= 0 || told.height <= 0) return AS_TOLD;
  const scale = Math.max(1, Math.round(real.width / told.width));
  // A window can really stand in the screen's corner, with its title bar above the screen.
  const isInCorner = covers(real, { x: 0, y: 0, width: told.width * scale, height: told.height * scale });
  const fromCorner = told.x === 0 && told.y === 0 && !isInCorner;
  return fromCorner ? { scale, x: real.x, y: real.y } : { ...AS_TOLD, scale };
}

export function toScreen({ scale, x, y }: Placement, rect: PhysicalRect): PhysicalRect {
  return {
    x: rect.x * scale + x,
    y: rect.y * scale + y,
    width: rect.width * scale,
    height: rect.height * scale,
  };
}

export function toProgram({ scale, x, y }: Placement, point: PhysicalPoint): PhysicalPoint {
  return { x: Math.floor((point.x - x) / scale), y: Math.floor((point.y - y) / scale) };
}
