import type { PhysicalRect } from '../../types';
import { compareEdges, FEWEST_CHANGED, type Patch, stepAt } from './patch';

/** In line heights. Fewer letters are often alike by chance. */
const PIECE = 2;
/** The correlation that pieces of two texts seldom reach. */
const ALIKE = 0.65;
/** In pixels: a scroll bar that comes or goes moves a page by half its width. */
const FARTHEST = 12;
const MOVES_DOWN = [0, -2, 2];
/** In pixels. Letters that are scaled, or moved by half a pixel, keep their shape but not their edges. */
const SOFT = 3;

/**
 * Whether an area shows another text by now. The same one may have other colours, be moved or scaled a little, or lie partly
 * beneath something, so that a piece of it is enough to know it again.
 */
export function isOtherText(before: Patch, now: Patch, area: PhysicalRect): boolean {
  const { changed, kept } = compareEdges(before, now, area);
  if (changed < FEWEST_CHANGED || changed <= kept) return false;
  const [was, is] = [softSteps(before, area), softSteps(now, area)];
  const { width, height } = area;
  for (let left = 0; left === 0 || left + height < width; left += height) {
    const right = Math.min(width, left + PIECE * height);
    if (isKept(was, is, left, right)) return false;
  }
  return true;
}

interface Steps {
  /** Row by row. */
  data: Float64Array;
  /** Of a row, with a margin that keeps the next one apart. */
  width: number;
}

/** How much brighter the surroundings of each pixel become from left to right. */
function softSteps({ area, pixels }: Patch, { x, y, width, height }: PhysicalRect): Steps {
  const steps = { data: new Float64Array((width + FARTHEST) * height), width: width + FARTHEST };
  for (let row = 1; row < height - 1; row++) {
    for (let column = SOFT; column <= width - SOFT; column++) {
      let sum = 0;
      for (let near = 0; near < SOFT; near++) {
        for (const beside of [-1, 0, 1])
          sum += stepAt(pixels, x - area.x + column + near, y - area.y + row + beside, SOFT);
      }
      steps.data[row * steps.width + column] = sum;
    }
  }
  return steps;
}

/** Whether the second picture shows somewhere near what stands in these columns of the first one, in whatever colours. */
function isKept(was: Steps, is: Steps, left: number, right: number): boolean {
  return MOVES_DOWN.some((down) => {
    for (let move = down * is.width - FARTHEST; move <= down * is.width + FARTHEST; move++)
      if (Math.abs(correlation(was, is, left, right, move)) > ALIKE) return true;
    return false;
  });
}

/** Soft steps change so little that every second row and column is enough. */
function correlation(was: Steps, is: Steps, left: number, right: number, move: number): number {
  let [own, other, both] = [0, 0, 0];
  for (let row = 0; row < was.data.length; row += 2 * was.width) {
    for (let at = row + left; at < row + right; at += 2) {
      const one = was.data[at]!;
      const moved = is.data[at + move] ?? 0;
      own += one * one;
      other += moved * moved;
      both += one * moved;
    }
  }
  return both / Math.sqrt(own * other || 1);
}
