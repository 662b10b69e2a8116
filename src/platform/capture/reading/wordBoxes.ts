import type { Bbox, Line, Word } from 'tesseract.js';
import type { RecognizedLine, RecognizedWord } from '../types';

/** How far letters go below the baseline, in row heights. */
const DESCENT = 0.3;
/** No word on the baseline has its top as near to it as this. */
const LOWEST_TOP = 1 / 3;
/** In letter widths. */
const HIGHEST_LETTER = 2.6;
/** The same. Tesseract's boxes are often too high, but seldom too wide. */
const COLUMN_GAP = 2.4;
/** The same where the narrower blanks of the line are clearly smaller, in letter widths or such blanks. */
const NARROW_COLUMN_GAP = 1.5;
/** The border between two cells is read as a bar or two, higher than any that somebody has written. */
const LOWEST_BORDER = 1.5;

const isBar = (text: string) => /^\|+$/.test(text.trim());

/** The text cursor beside a word is read as a bracket without its counterpart, or as a lone bar. */
export function withoutCursor(word: string, line: string): string {
  const isCursor = (sign: string) =>
    sign === '|' ? line.split('|').length === 2 : !line.includes(sign === '[' ? ']' : '[');
  return word.replace(/^[[|](?=\w)|(?<=[\w)])[\]|]$/g, (sign) => (isCursor(sign) ? '' : sign));
}

const stepOf = ({ width, text }: RecognizedWord) => width / text.length;

/** Tesseract's box of a word may reach into the rows above and below, like the borders of cells. */
export function withinRow(
  { text, bbox }: Pick<Word, 'text' | 'bbox'>,
  { baseline, rowAttributes }: Pick<Line, 'baseline' | 'rowAttributes'>,
): Bbox {
  const { rowHeight } = rowAttributes;
  const height = bbox.y1 - bbox.y0;
  const letter = (bbox.x1 - bbox.x0) / text.length;
  const bottom = Math.max(baseline.y0, baseline.y1);
  // A cell that is centred beside higher ones is read in their first line, but stands lower.
  const isLower = bbox.y0 > bottom - LOWEST_TOP * rowHeight;
  const y1 = isLower ? bbox.y1 : Math.min(bbox.y1, bottom + DESCENT * rowHeight);
  if (isBar(text)) return bbox;
  // A large word beside small ones is higher than their row, and so are its letters.
  const isLarge = height <= HIGHEST_LETTER * letter;
  return {
    ...bbox,
    y0: isLarge ? bbox.y0 : Math.max(bbox.y0, Math.min(baseline.y0, baseline.y1) - rowHeight),
    y1,
  };
}

/** In heights of the lower box. */
const HIGHER_TOP = 0.3;
/** In pixels: how far two readings' boxes of a word usually differ. */
const BOX_ERROR = 3;

/**
 * Beside cells of two lines, a word's box may reach up into the line above. It begins where another reading of the
 * picture saw the same word begin.
 */
export function withoutLineAbove(line: RecognizedLine, others: readonly RecognizedWord[]): RecognizedLine {
  const words = line.words.map((word) => {
    const bottom = word.y + word.height;
    const lower = others.find(
      ({ text, x, y, width, height }) =>
        text === word.text &&
        Math.abs(x - word.x) <= BOX_ERROR &&
        Math.abs(x + width - word.x - word.width) <= BOX_ERROR &&
        y - word.y > HIGHER_TOP * height &&
        y < bottom,
    );
    if (!lower || !/[\p{L}\p{N}]/u.test(word.text)) return word;
    return { ...word, y: lower.y, height: Math.max(bottom, lower.y + lower.height) - lower.y };
  });
  return { ...line, words };
}

/** Where a word's letters begin; undefined where their boxes overlap, as that of a sign often takes in the letter before. */
export function letterStarts({ symbols }: Pick<Word, 'symbols'>): number[] | undefined {
  const overlap = symbols.some(({ bbox }, at) => at > 0 && bbox.x0 < symbols[at - 1]!.bbox.x1);
  return overlap ? undefined : symbols.map(({ bbox }) => bbox.x0);
}

const quartile = (values: number[], which: 1 | 2) =>
  values.toSorted((one, other) => one - other)[(values.length * which) >> 2] ?? 0;
const median = (values: number[]) => quartile(values, 2);

/** Parts the words of a line at wide gaps and at the borders of cells. */
export function columnsOf(words: readonly RecognizedWord[]): RecognizedWord[][] {
  const height = median(words.map((word) => word.height));
  const letter = median(words.map(stepOf));
  const blanks = words.slice(1).map((word, at) => word.x - words[at]!.x - words[at]!.width);
  const widest = Math.min(COLUMN_GAP * letter, NARROW_COLUMN_GAP * Math.max(letter, quartile(blanks, 1)));
  const isBorder = (word: RecognizedWord) => isBar(word.text) && word.height > LOWEST_BORDER * height;
  const columns: RecognizedWord[][] = [];
  let before: RecognizedWord | null = null;
  for (const word of words) {
    const isGap = isBorder(word);
    const goesOn = before !== null && word.x - before.x - before.width <= widest;
    if (!isGap && goesOn) columns.at(-1)!.push(word);
    else if (!isGap) columns.push([word]);
    before = isGap ? null : word;
  }
  return columns;
}
