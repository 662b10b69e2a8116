import type { PhysicalRect } from '../../types';
import { type GreyPicture, pictureOf, type ReadablePicture } from './readablePicture';

/** In pixels. */
const HEIGHT = { least: 12, most: 60 };
const NARROWEST = 16;
/** Between a selection's edge and its letters. Buttons and rows leave more. */
const MARGIN = 6;
/** Below its upper edge, in pixels. */
const ROUND = 3;
/** The share of its ground that letters leave in any row. */
const GROUND = 0.1;
/** Text on a lighter ground is read well. */
const LIGHTEST = 200;

/**
 * The picture with nothing but the text of selections, dark on white. Their ground ends right beside the letters, which
 * costs the outer ones their shape. Nothing where nothing is selected.
 */
export async function selectedText(picture: GreyPicture): Promise<ReadablePicture | undefined> {
  const { width, height, grey } = picture;
  const selections = selectionsIn(picture);
  if (selections.length === 0) return undefined;
  const page = Buffer.alloc(grey.length, 255);
  for (const { x, y, width: length, height: rows } of selections) {
    const ground = grey[y * width + x]!;
    for (let row = y; row < y + rows; row++)
      for (let at = row * width + x; at < row * width + x + length; at++)
        page[at] = 255 - Math.min(255, 2 * Math.abs(grey[at]! - ground));
  }
  return pictureOf({ grey: page, width, height });
}

function selectionsIn(picture: GreyPicture): PhysicalRect[] {
  const { grey, width, height } = picture;
  const found: PhysicalRect[] = [];
  for (let y = 0; y < height; y++) {
    const row = y * width;
    for (let x = 0, end = 0; x < width; x = end) {
      const shade = grey[row + x]!;
      for (end = x + 1; end < width && grey[row + end] === shade; ) end++;
      if (end - x < NARROWEST || shade >= LIGHTEST) continue;
      // The edges of buttons get longer below their round corners.
      const above = [x, (x + end) >> 1, end - 1].map((at) => grey[row - width + at]);
      const beside = [x - 1, end].map((at) => grey[row + ROUND * width + at]);
      if ([...above, ...beside].includes(shade)) continue;
      const selection = selectionBelow(picture, { x, y, width: end - x });
      if (selection) found.push(selection);
    }
  }
  return found;
}

/** The area of one ground below its upper edge, if letters fill it nearly to both edges. */
function selectionBelow(
  { grey, width, height }: GreyPicture,
  edge: Omit<PhysicalRect, 'height'>,
): PhysicalRect | null {
  const { x, y, width: length } = edge;
  const ground = grey[y * width + x]!;
  const shares: number[] = [];
  for (let at = y; at < height && shares.length <= HEIGHT.most; at++) {
    const row = grey.subarray(at * width + x, at * width + x + length);
    const share = row.reduce((count, shade) => count + Number(shade === ground), 0) / length;
    if (share < GROUND) break;
    shares.push(share);
  }
  const above = shares.findIndex((share) => share < 1);
  const below = shares.length - 1 - shares.findLastIndex((share) => share < 1);
  const isSelection =
    shares.length >= HEIGHT.least &&
    shares.length <= HEIGHT.most &&
    above >= 0 &&
    Math.max(above, below) <= MARGIN;
  return isSelection ? { ...edge, height: shares.length } : null;
}
