import type { PhysicalRect } from '../../types';
import { intersect } from '../rects';

/** A picture as the X server sends it: four bytes a pixel (blue, green, red, alpha or nothing), row by row. */
export interface Pixels {
  width: number;
  height: number;
  data: Buffer;
}

export function blankPixels(width: number, height: number): Pixels {
  return { width, height, data: Buffer.alloc(width * height * 4) };
}

/** Copies a picture onto another at a point; what lies outside falls away. */
export function drawPixels(target: Pixels, source: Pixels, x: number, y: number): void {
  const shared = sharedArea(target, source, x, y);
  if (!shared) return;
  for (let row = shared.y; row < shared.y + shared.height; row++) {
    const from = ((row - y) * source.width + shared.x - x) * 4;
    source.data.copy(target.data, (row * target.width + shared.x) * 4, from, from + shared.width * 4);
  }
}

/** Like `drawPixels`, for a see-through picture whose colours are already multiplied by their alpha. */
export function blendPixels(target: Pixels, source: Pixels, x: number, y: number): void {
  const shared = sharedArea(target, source, x, y);
  if (!shared) return;
  for (let row = shared.y; row < shared.y + shared.height; row++) {
    let from = ((row - y) * source.width + shared.x - x) * 4;
    let to = (row * target.width + shared.x) * 4;
    for (let column = 0; column < shared.width; column++, from += 4, to += 4) {
      const rest = 255 - source.data[from + 3]!;
      for (let channel = 0; channel < 3; channel++) {
        const under = Math.round((target.data[to + channel]! * rest) / 255);
        target.data[to + channel] = Math.min(255, source.data[from + channel]! + under);
      }
    }
  }
}

export function cropPixels(pixels: Pixels, { x, y, width, height }: PhysicalRect): Pixels {
  if (x === 0 && y === 0 && width === pixels.width && height === pixels.height) return pixels;
  const cut = blankPixels(width, height);
  drawPixels(cut, pixels, -x, -y);
  return cut;
}

function sharedArea(target: Pixels, source: Pixels, x: number, y: number): PhysicalRect | null {
  return intersect(
    { x: 0, y: 0, width: target.width, height: target.height },
    { x, y, width: source.width, height: source.height },
  );
}
