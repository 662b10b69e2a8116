import { pixelBlock } from '@shared/annotations/pixelBlock';
import type { Rect, Size } from '@shared/geometry';

/** Hides a region that has no copy, and backs those that have. */
export const COVER = '#94a3b8';

/** An area of a picture, scaled to fill a canvas. */
export function drawArea(
  source: CanvasImageSource,
  from: Rect,
  to: Size,
  canvas = document.createElement('canvas'),
): CanvasRenderingContext2D {
  canvas.width = to.width;
  canvas.height = to.height;
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('No canvas to draw on');
  context.imageSmoothingQuality = 'high';
  context.drawImage(source, from.x, from.y, from.width, from.height, 0, 0, to.width, to.height);
  return context;
}

const whole = (length: number) => Math.max(1, Math.round(length));

/**
 * A small copy of a region as a data address, with one pixel for each block. Halving again and again lets every pixel of
 * a block count.
 */
export function pixelate(image: CanvasImageSource, region: Rect, letters: Size): string {
  const block = pixelBlock(letters);
  const target = { width: whole(region.width / block), height: whole(region.height / block) };
  let size = { width: whole(region.width), height: whole(region.height) };
  let drawn = drawArea(image, region, size);
  while (size.width > target.width || size.height > target.height) {
    const next = {
      width: Math.max(target.width, Math.ceil(size.width / 2)),
      height: Math.max(target.height, Math.ceil(size.height / 2)),
    };
    drawn = drawArea(drawn.canvas, { x: 0, y: 0, ...size }, next);
    size = next;
  }
  // A screenshot may have see-through parts, which must not show what lies beneath.
  drawn.globalCompositeOperation = 'destination-over';
  drawn.fillStyle = COVER;
  drawn.fillRect(0, 0, size.width, size.height);
  return drawn.canvas.toDataURL('image/png');
}
