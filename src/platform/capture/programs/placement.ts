import { covers } from '@shared/rects';
import type { PhysicalPoint, PhysicalRect } from '../../types';

/** How a program's own coordinates lie on the screen. */
export interface Placement {
  scale: number;
  x: number;
  y: number;
}

const AS_TOLD: Placement = { scale: 1, x: 0, y: 0 };

const WIDEST_BORDERS = 12;
const USUAL_BORDERS = 2;

/** `inFractions` for programs that count in units of any size, such as 1.25 pixels. */
function scaleOf(told: PhysicalRect, real: PhysicalRect, inFractions: boolean): number {
  const whole = Math.max(1, Math.round(real.width / told.width));
  const isExact = Math.abs(real.width - told.width * whole) <= WIDEST_BORDERS;
  return isExact || !inFractions ? whole : Math.max(1, (real.width - USUAL_BORDERS) / told.width);
}

/**
 * Some programs count from their window's corner, and some in units of more than one pixel on dense screens.
 * Comparing what a program says about its window with where the window stands shows both.
 */
export function placementOf(told: PhysicalRect, real: PhysicalRect, inFractions = false): Placement {
  if (told.width <= 0 || told.height <= 0) return AS_TOLD;
  const scale = scaleOf(told, real, inFractions);
  const inCorner = { x: 0, y: 0, width: told.width * scale, height: told.height * scale };
  // A window can really stand in the screen's corner, with its title bar above the screen or a border of its own.
  const isInCorner = covers(real, inCorner) || covers(inCorner, real);
  const fromCorner = told.x === 0 && told.y === 0 && !isInCorner;
  return fromCorner ? { scale, x: real.x, y: real.y } : { ...AS_TOLD, scale };
}

export function toScreen({ scale, x, y }: Placement, rect: PhysicalRect): PhysicalRect {
  return {
    x: Math.round(rect.x * scale + x),
    y: Math.round(rect.y * scale + y),
    width: Math.round(rect.width * scale),
    height: Math.round(rect.height * scale),
  };
}

export function toProgram({ scale, x, y }: Placement, point: PhysicalPoint): PhysicalPoint {
  return { x: Math.floor((point.x - x) / scale), y: Math.floor((point.y - y) / scale) };
}
