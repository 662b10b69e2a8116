import type { BlurMark, BlurMode } from '../annotations';
import type { ImageRect } from '../geometry';
import { covers, growRect, intersect, sameRect } from '../rects';
import { TEXT_PAD } from './textAreas';

/** From this share on, an area under a blur needs no other. */
const COVERED = 0.85;
/** Of a text's height: two rows never share as much. */
const SAME_ROW = 2 / 3;
/** Of a value's length. */
const SAME_VALUE = 2 / 3;
/** How far a text's area may stand out of a blur: its padding, and the faint edge of a letter. */
const BARE_EDGE = TEXT_PAD + 1;

/** The weakest first: pixelated words in large print can be read from a distance. */
const MODES: readonly BlurMode[] = ['pixelate', 'blur', 'solid'];

export function isAsStrong(blur: BlurMark, wanted: BlurMark): boolean {
  const [strength, needed] = [blur, wanted].map(({ mode = 'blur' }) => MODES.indexOf(mode));
  return strength! >= needed!;
}

/** The blurs whose text no other one hides yet. */
export function missingBlurs(found: readonly BlurMark[], known: readonly BlurMark[]): BlurMark[] {
  const added: BlurMark[] = [];
  for (const blur of found) if (![...known, ...added].some((other) => hides(other, blur))) added.push(blur);
  return added;
}

/** Without the values that somebody uncovered. A reading may take a part of the next cell for the beginning or end of one. */
export const withoutUncovered = (found: readonly BlurMark[], uncovered: readonly BlurMark[]): BlurMark[] =>
  found.filter(
    (blur) =>
      !uncovered.some(
        (other) => other.reason === blur.reason && sharedLength(other, blur) > SAME_VALUE * blur.width,
      ),
  );

function hides(blur: BlurMark, wanted: BlurMark): boolean {
  if (wanted.reason === 'manual') return sameRect(blur, wanted) || hidesAll(blur, wanted);
  if (blur.reason !== wanted.reason) return coveredShare(wanted, blur) > COVERED;
  // The same value found by other means.
  return isAsLong(blur, wanted) && sharedLength(blur, wanted) > 0;
}

/** How much of a found text another one takes up in its row. */
function sharedLength(other: ImageRect, found: ImageRect): number {
  // OCR's box of a word takes in what touches it, such as the wave under a typo.
  const text = { ...found, y: found.y + TEXT_PAD, height: found.height - 2 * TEXT_PAD };
  const shared = intersect(text, other);
  return shared && shared.height > SAME_ROW * text.height ? shared.width : 0;
}

/** A person who asks for a text to be hidden wants no letter left, and none hidden worse than before. */
function hidesAll(blur: BlurMark, wanted: BlurMark): boolean {
  return isAsStrong(blur, wanted) && covers(growRect(blur, BARE_EDGE), wanted);
}

/** One reading may lack a letter that the other has found, and LibreOffice tells a cell's letters too narrow. */
function isAsLong(blur: ImageRect, { x, width }: ImageRect): boolean {
  return blur.x <= x + BARE_EDGE && blur.x + blur.width >= x + width - BARE_EDGE;
}

function coveredShare(area: ImageRect, cover: ImageRect): number {
  const shared = intersect(area, cover);
  return shared ? (shared.width * shared.height) / Math.max(1, area.width * area.height) : 0;
}
