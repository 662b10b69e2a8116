import { isNextLine } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import type { RecognizedLine, RecognizedWord } from '../types';

/** Words that stand close together: a value never spans the gap between two columns. */
export interface Phrase {
  text: string;
  /** Where each character of the text stands. */
  letters: PhysicalRect[];
  /** Where OCR took the room around a dot or an at sign for a blank. */
  splits: number[];
}

/** A stretch of a phrase's text, and another text for it. */
export interface FurtherReading extends Pick<RecognizedLine, 'text' | 'isStandIn'> {
  start: number;
  end: number;
}

/** In line heights. */
const WIDEST_BLANK = 1.6;
/** Beside a dot, in letter widths. */
const NARROWEST_BLANK = 0.8;
/** In letter widths. Words this close have lost the underscore between them. */
const NO_BLANK = 0.25;

const AFTER_ADDRESS = /@\S+[.,](?!co\.)[a-z]{2,}[.,]$/;

/** After a dot, it begins a sentence. */
const CAPITALISED = /^[A-Z][a-z]*[^\w@]*$/;

const gapBetween = (left: PhysicalRect, right: PhysicalRect) => right.x - left.x - left.width;

function lettersOf({ text, x, y, width, height, letters }: RecognizedWord): PhysicalRect[] {
  const step = width / text.length;
  const isKnown = letters?.length === text.length;
  const starts = text
    .split('')
    .map((_, at) => (isKnown && at > 0 ? Math.min(Math.max(letters[at]!, x), x + width) : x + at * step));
  return starts.map((start, at) => ({ x: start, y, width: (starts[at + 1] ?? x + width) - start, height }));
}

export function phrasesOf({ words }: RecognizedLine): Phrase[] {
  const phrases: Phrase[] = [];
  let lastStep = 0;
  for (const word of words) {
    const { text, width, height } = word;
    const step = width / text.length;
    const letters = lettersOf(word);
    const phrase = phrases.at(-1);
    const last = phrase?.letters.at(-1);
    const gap = last ? gapBetween(last, letters[0]!) : Infinity;
    if (phrase && last && gap <= WIDEST_BLANK * Math.max(height, last.height)) {
      const isSign = /[.,@_]$/.test(phrase.text) || /^[.,]/.test(text);
      const isTouching = text.includes('@') && gap < NO_BLANK * step;
      const isSplit =
        !AFTER_ADDRESS.test(phrase.text) &&
        !(phrase.text.endsWith('.') && CAPITALISED.test(text)) &&
        (isTouching || (isSign && gap < NARROWEST_BLANK * Math.min(step, lastStep)));
      if (isSplit) phrase.splits.push(phrase.text.length);
      phrase.text += isSplit ? text : ` ${text}`;
      phrase.letters.push(...(isSplit ? [] : [last]), ...letters);
    } else phrases.push({ text, letters, splits: [] });
    lastStep = step;
  }
  return phrases;
}

/** A stretch of a phrase as a line of one word with another text. */
export function lineOf({ letters }: Phrase, { start, end, text, isStandIn }: FurtherReading): RecognizedLine {
  const own = letters.slice(start, end);
  const x = Math.floor(Math.min(...own.map((one) => one.x)));
  const y = Math.min(...own.map((one) => one.y));
  const width = Math.ceil(Math.max(...own.map((one) => one.x + one.width))) - x;
  const height = Math.max(...own.map((one) => one.y + one.height)) - y;
  return { text, words: [{ text, x, y, width, height }], ...(isStandIn && { isStandIn }) };
}

export const goesOnIn = (phrase: Phrase, below: Phrase) => isNextLine(phrase.letters, below.letters);
