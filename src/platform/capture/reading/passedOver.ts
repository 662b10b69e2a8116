// What one reading of a picture has beside another one.
import { growRect, unionRects } from '@shared/rects';
import { centerOf, holds } from '../rects';
import type { RecognizedLine } from '../types';

/** By how much OCR's box of a word may be off. */
const BOX_ERROR = 3;
/** What is found where an icon stands is seldom longer. */
const WORD = /[\p{L}\p{N}]{3}/u;

/** The text that only the second reading found. The first can take a whole column of a table for a picture. */
export function passedOver(first: RecognizedLine[], second: RecognizedLine[]): RecognizedLine[] {
  return apartFrom(second, first).filter(({ text }) => WORD.test(text));
}

/** OCR's lines without the words that stand where another reading has found its own. */
export function apartFrom(lines: RecognizedLine[], other: readonly RecognizedLine[]): RecognizedLine[] {
  const areas = other.map(({ words }) => growRect(unionRects(words)!, BOX_ERROR));
  return lines.flatMap((line) => {
    const words = line.words.filter((word) => !areas.some((area) => holds(area, centerOf(word))));
    return words.length > 0 ? [{ text: words.map(({ text }) => text).join(' '), words }] : [];
  });
}
