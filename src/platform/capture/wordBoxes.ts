import type { Bbox, Line } from 'tesseract.js';
import type { ReadablePicture } from './readablePicture';
import type { RecognizedWord } from './types';

/** A neighbour whose letters are wider than this, by comparison, has the wrong box itself. */
const WIDER_LETTERS = 1.3;
const BLANK = 2;
/** How far letters go below the baseline, in row heights. */
const DESCENT = 0.3;
/** In heights of a usual word. */
const COLUMN_GAP = 1.6;
/** The border between two cells goes on above and below the bar that is read from it. */
const BEYOND = 3;
const PALEST_BORDER = 225;

/** The text cursor beside a word is read as a bracket without its counterpart, or as a lone bar. */
export function withoutCursor(word: string, line: string): string {
  const isCursor = (sign: string) =>
    sign === '|' ? line.split('|').length === 2 : !line.includes(sign === '[' ? ']' : '[');
  return word.replace(/^[[|](?=\w)|(?<=[\w)])[\]|]$/g, (sign) => (isCursor(sign) ? '' : sign));
}

const stepOf = ({ width, text }: RecognizedWord) => width / text.length;

/** Tesseract's box of a long word often takes in the short word beside it, which would be blurred with it. */
export function withoutOverlaps(words: readonly RecognizedWord[]): RecognizedWord[] {
  return words.map((word, index) => {
    const isSure = (other?: RecognizedWord): other is RecognizedWord =>
      other !== undefined && other.width < word.width / 2 && stepOf(other) <= WIDER_LETTERS * stepOf(word);
    const [before, after] = [words[index - 1], words[index + 1]];
    const left = isSure(before) ? Math.max(word.x, before.x + before.width) : word.x;
    const right = Math.min(word.x + word.width, isSure(after) ? after.x - BLANK : Infinity);
    return right - left > word.width / 2 ? { ...word, x: left, width: right - left } : word;
  });
}

/** Tesseract's box of a word may reach down into the next row. */
export function withinRow(
  word: Bbox,
  { baseline, rowAttributes }: Pick<Line, 'baseline' | 'rowAttributes'>,
): Bbox {
  const y1 = Math.min(word.y1, Math.max(baseline.y0, baseline.y1) + DESCENT * rowAttributes.rowHeight);
  return y1 - word.y0 > (word.y1 - word.y0) / 2 ? { ...word, y1 } : word;
}

/** Parts the words of a line at wide gaps, and where the border of a cell was read as a bar. */
export function columnsOf(
  words: readonly RecognizedWord[],
  hasInk: ReadablePicture['hasInk'],
): RecognizedWord[][] {
  const usual = words.map(({ height }) => height).toSorted((a, b) => a - b)[words.length >> 1] ?? 0;
  const isNear = (one: RecognizedWord, other: RecognizedWord) =>
    other.x - one.x - one.width <= COLUMN_GAP * Math.min(usual, Math.max(one.height, other.height));
  const isBorder = ({ text, x, y, width, height }: RecognizedWord) =>
    text === '|' &&
    Array.from({ length: width }, (_, at) => x + at).some(
      (at) => hasInk(at, y - BEYOND, PALEST_BORDER) && hasInk(at, y + height + BEYOND, PALEST_BORDER),
    );
  const columns: RecognizedWord[][] = [];
  let before: RecognizedWord | null = null;
  for (const word of words) {
    const isBar = isBorder(word);
    if (!isBar && before && isNear(before, word)) columns.at(-1)!.push(word);
    else if (!isBar) columns.push([word]);
    before = isBar ? null : word;
  }
  return columns;
}
