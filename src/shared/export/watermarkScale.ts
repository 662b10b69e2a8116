import type { Size } from '../geometry';

/** The longest watermark, as a share of the page's diagonal. */
const LONGEST = 0.8;
/** Printers leave out the edges of the paper. */
const PRINTED = 0.95;

/** By how much a watermark has to shrink to fit on its page, turned by these degrees. */
export function watermarkScale(page: Size, text: Size, angle: number): number {
  const turn = (angle * Math.PI) / 180;
  const [sin, cos] = [Math.abs(Math.sin(turn)), Math.abs(Math.cos(turn))];
  return Math.min(
    1,
    (LONGEST * Math.hypot(page.width, page.height)) / text.width,
    (PRINTED * page.width) / (text.width * cos + text.height * sin),
    (PRINTED * page.height) / (text.width * sin + text.height * cos),
  );
}
