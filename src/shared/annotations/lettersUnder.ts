import type { Rect, Size } from '../geometry';
import { growRect, intersect, rectsIntersect, unionRects, wholePixels } from '../rects';

export interface Pixels extends Size {
  /** Four values for each pixel of the area, row by row. */
  read(area: Rect): ArrayLike<number>;
}

/** Blurs meet when they are so near. Those of two lines of text have the gap between the lines as near to their edges. */
const NEAR = 4;

/** How far the colours in an empty row of pixels lie apart, of 255. */
const EMPTY = 32;

/** A table's border may run through the gap between its lines. */
const BORDER = 2;

/** On a photo no gap can be told between lines: without a limit a long list would be taken for one huge letter. */
const MOST_STACKED = 5;

/** Blurs that seem to meet on screen may be many pixels of a large screenshot apart. */
const reach = (one: Rect, other: Rect) =>
  Math.max(NEAR, Math.min(one.width, one.height, other.width, other.height) / 3);

export const areNear = (one: Rect, other: Rect) => rectsIntersect(growRect(one, reach(one, other)), other);

/**
 * How large the letters under a blur may be: as high as the blurs that it shares them with, and as wide as its line.
 * Several small blurs then hide a large text as strongly as a single one.
 */
export function lettersUnder(blur: Rect, others: readonly Rect[], pixels: Pixels): Size {
  const stack = joined(blur, others, (one, other) => sharesLetters(one, other, pixels), MOST_STACKED);
  const middle = stack.y + stack.height / 2;
  const inLine = others.filter(({ y, height }) => y <= middle && middle <= y + height);
  const line = joined(stack, inLine, areNear);
  return { width: line.width, height: stack.height };
}

function joined(
  first: Rect,
  others: readonly Rect[],
  goesOn: (one: Rect, other: Rect) => boolean,
  most = Number.POSITIVE_INFINITY,
): Rect {
  const together = new Set([first]);
  // Grows while the loop runs.
  for (const one of together)
    for (const other of others)
      if (together.size < most && !together.has(other) && goesOn(one, other)) together.add(other);
  return together.size > 1 ? unionRects([first, ...together]) : first;
}

/** Whether letters go on in the other blur above or below this one. */
function sharesLetters(one: Rect, other: Rect, pixels: Pixels): boolean {
  const { x, y, width, height } = one;
  const near = reach(one, other);
  return [y, y + height].some((edge, isBottom) => {
    const beyond = intersect({ x, y: isBottom ? edge : edge - near, width, height: near }, other);
    if (!beyond) return false;
    const start = isBottom ? beyond.y : beyond.y + beyond.height;
    const top = Math.min(start, edge - NEAR);
    const seam = wholePixels({ ...beyond, y: top, height: Math.max(start, edge + NEAR) - top });
    const area = intersect({ x: 0, y: 0, width: pixels.width, height: pixels.height }, seam);
    return area !== null && !hasEmptyRow(pixels.read(area), area);
  });
}

function hasEmptyRow(values: ArrayLike<number>, { width, height }: Size): boolean {
  return Array.from({ length: height }, (_, row) => 4 * row * width).some((start) => {
    const pixels = Array.from({ length: width }, (_, at) => start + 4 * at);
    const differs = (one: number, other: number) =>
      [0, 1, 2, 3].some((channel) => Math.abs(values[one + channel]! - values[other + channel]!) > EMPTY);
    // Either end may be the border.
    return [pixels[0]!, pixels.at(-1)!].some(
      (end) => pixels.filter((pixel) => differs(pixel, end)).length <= BORDER,
    );
  });
}
