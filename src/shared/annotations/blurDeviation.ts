import type { Size } from '../geometry';

/** The standard deviation of a blur. Large letters need more than ordinary print, and are no higher than their box. */
export function blurDeviation(blur: Pick<Size, 'height'>, screenshot: Size): number {
  return Math.max(
    8,
    Math.round(Math.max(screenshot.width, screenshot.height) / 200),
    Math.round(blur.height / 2),
  );
}
