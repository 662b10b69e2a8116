import type { Size } from '../geometry';

/** Side of one flat square of a pixelated region, whose shorter side holds about four. */
export function pixelBlock(region: Size): number {
  return Math.max(8, Math.round(Math.min(region.width, region.height) / 4));
}
