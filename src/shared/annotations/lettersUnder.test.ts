import { expect, test } from 'vitest';
import type { Rect } from '../geometry';
import { rectContains } from '../rects';
import { lettersUnder } from './lettersUnder';

const box = (x: number, y: number, width: number, height: number): Rect => ({ x, y, width, height });

/** Upright strokes in each line of text, as wide as the gaps between them. */
function picture(...lines: Rect[]) {
  const border = box(150, 0, 1, 300);
  const isInk = (x: number, y: number) =>
    rectContains(border, { x, y }) || (x % 12 < 6 && lines.some((line) => rectContains(line, { x, y })));
  const read = ({ x, y, width, height }: Rect) =>
    Array.from({ length: width * height }, (_, at) => {
      const shade = isInk(x + (at % width), y + Math.floor(at / width)) ? 0 : 255;
      return [shade, shade, shade, 255];
    }).flat();
  return { width: 400, height: 300, read };
}

const large = picture(box(20, 50, 300, 60));
const headings = picture(box(20, 50, 300, 30), box(20, 90, 300, 30));
const list = picture(box(20, 50, 300, 14), box(20, 68, 300, 14), box(20, 86, 300, 14));

test.each([
  ['halves of large letters', large, [box(10, 40, 320, 45), box(14, 82.5, 310, 37.5)], 320, 80],
  ['strips with a gap', large, [box(10, 45, 320, 20), box(10, 66, 320, 20), box(10, 87, 320, 28)], 320, 70],
  ['halves that seem to meet', large, [box(10, 40, 320, 37), box(10, 85, 320, 35)], 320, 80],
  ['a small blur on a large one', large, [box(100, 70, 90, 20), box(10, 40, 320, 80)], 320, 80],
  ['upright strips', large, [box(10, 40, 25, 80), box(35, 38, 25, 82), box(59, 40, 25, 80)], 74, 80],
  ['upright strips that seem to meet', large, [box(10, 40, 25, 80), box(42, 40, 25, 80)], 57, 80],
  ['neighbouring headings', headings, [box(17, 47, 306, 36), box(17, 87, 306, 36)], 306, 36],
  ['neighbouring lines in a table', list, [box(17, 47, 306, 20), box(17, 65, 306, 20)], 306, 20],
  ['a line beside a taller blur', list, [box(17, 47, 100, 20), box(115, 40, 200, 70)], 298, 20],
  ['halves that are apart', large, [box(10, 40, 320, 30), box(10, 80, 320, 40)], 320, 30],
])('%s', (_, pixels, blurs, width, height) => {
  expect(lettersUnder(blurs[0]!, blurs, pixels)).toEqual({ width, height });
});
