import type { PhysicalRect } from '@shared/geometry';

export function fmtRect({ x, y, width, height }: PhysicalRect): string {
  return `${width}×${height} at (${x}, ${y})`;
}

export function fmtScale(scaleFactor: number): string {
  return `${Math.round(scaleFactor * 100)}%`;
}
