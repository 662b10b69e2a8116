import type { CanvasPoint, CanvasRect, ImagePoint, ImageRect, Size } from '@shared/geometry';

/** Which part of the screenshot the canvas shows, and at how many screen pixels per image pixel. */
export interface Viewport {
  view: ImageRect;
  zoom: number;
}

/** Free space around the picture. */
export const PAD = 32;

/** Fitting never enlarges a small screenshot. */
export function fitZoom(area: Size, view: Size): number {
  return Math.max(
    0.05,
    Math.min((area.width - 2 * PAD) / view.width, (area.height - 2 * PAD) / view.height, 1),
  );
}

export function toImage({ view, zoom }: Viewport, { x, y }: CanvasPoint): ImagePoint {
  // Rounding keeps floating-point noise out of stored marks and size thresholds.
  const round = (value: number) => Math.round(value * 100) / 100;
  return { x: round(view.x + x / zoom), y: round(view.y + y / zoom) };
}

export function toCanvas({ view, zoom }: Viewport, { x, y, width, height }: ImageRect): CanvasRect {
  return { x: (x - view.x) * zoom, y: (y - view.y) * zoom, width: width * zoom, height: height * zoom };
}

/** The zoom at which the picture is drawn now, also while it is fitted. */
export function currentZoom(): number {
  const picture = document.querySelector<SVGSVGElement>('[data-annotate-canvas] svg');
  return picture ? picture.getBoundingClientRect().width / picture.viewBox.baseVal.width : 1;
}
