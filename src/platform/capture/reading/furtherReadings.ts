// Readings that are derived from those of the OCR engine. They serve only to find sensitive text.
import type { PhysicalRect } from '../../types';
import type { RecognizedLine } from '../types';
import { type KnownValue, knownReadings } from './knownValues';
import { isKeyForHost, isRandom, repairsOf, startsKey } from './misreadings';
import { goesOnBeside, goesOnIn, lineOf, type Phrase, phrasesOf } from './phrases';

const SHORTEST_SENTENCE = 20;
/** With the code of its country, no phone number is this short, and a card has four such groups. */
const CUT_NUMBER = /^(?:\+(?:\d ?){1,9}|(?:\d{4} ?){1,3})$/;
/** Shaped like a social security, phone or card number. */
const WHOLE_NUMBER =
  /^(?:\d{3}-\d\d-\d{4}|\(?\d{3}\)?[ -]\d{3}[ -]\d{4}|\+[\d -]{10,17}|\d{4}(?:[ -]\d{4,6}){2,3})$/;
/** One value as a whole: no path, and nothing with a label before it. */
const LONG_WORD = /^(?:[\w.+-]+@[\w.-]+[a-z]|[\da-f:]+:[\da-f]+|eyJ[\w.-]+\w|[\w+][\w+/-]{15,}={0,2})$/;
/** In line heights. */
const NEAR_ROWS = 6;
const WIDEST_BULLET = 3;
const SHORTEST_PIECE = 6;
const SHORTEST_TOKEN = 32;
/** In letters of the row above. Misread buttons below a key have wider ones. */
const WIDEST_LETTER = 1.7;
/** The last letters of a key: before the quote that ends it, or alone and no word. */
const LAST_LETTERS =
  /^\w{1,5}["']|^(?=\w*(?:\d[A-Za-z]|[A-Za-z]\d|[a-z][A-Z]))\w{2,5}$|^[b-df-hj-np-tv-xz]{2,5}$/;

export function furtherReadings(
  first: RecognizedLine[],
  second: RecognizedLine[],
  known: readonly KnownValue[] = [],
): RecognizedLine[] {
  return [first, second].flatMap((lines) => {
    const phrases = lines.flatMap(phrasesOf);
    return [
      ...knownReadings(phrases, known),
      ...phrases.flatMap((phrase) => repairsOf(phrase).map((repaired) => lineOf(phrase, repaired))),
      ...unwrapped(lines),
      ...wrappedNumbers(phrases),
    ];
  });
}

/**
 * A find that is mostly blurred already gets no blur of its own, so the letters that stand out of that blur would stay
 * readable. Each piece of a long word is therefore read as the whole word.
 */
export function piecesOf({ words }: RecognizedLine): RecognizedLine[] {
  return words
    .filter(({ text }) => LONG_WORD.test(text) && !isKeyForHost(text))
    .flatMap((word) => {
      const count = Math.ceil(word.width / (2 * word.height));
      const width = word.width / count;
      return Array.from({ length: count }, (_, at) => ({
        text: word.text,
        words: [{ ...word, x: word.x + at * width, width }],
      }));
    });
}

/** A number that goes on in the next line, after a hyphen or a blank, or in the next piece of its own. */
function wrappedNumbers(phrases: Phrase[]): RecognizedLine[] {
  return phrases.flatMap((phrase) => {
    const head = /[+(]?\d[\d ()-]*$/.exec(phrase.text);
    if (!head) return [];
    const beside = phrases.find((other) => goesOnBeside(phrase, other));
    const next = beside ?? phrases.find((other) => goesOnIn(phrase, other));
    const tail = next && /^\d[\d -]*\d/.exec(next.text);
    if (!next || !tail) return [];
    const first = head[0].endsWith('-') ? head[0] : `${head[0]} `;
    const text = first + tail[0];
    // Two rows of a column of figures are no such number: it is either cut at a hyphen or stands in a sentence.
    const isInSentence = head.index > SHORTEST_SENTENCE && next.text.length > tail[0].length;
    if (!beside && !head[0].endsWith('-') && !isInSentence && !CUT_NUMBER.test(head[0])) return [];
    if (!WHOLE_NUMBER.test(text)) return [];
    return [
      lineOf(phrase, { start: head.index, end: phrase.text.length, text }),
      lineOf(next, { start: 0, end: tail[0].length, text }),
    ];
  });
}

/** A key or an address that goes on in the next line: each piece is read as the whole value. */
function unwrapped(lines: RecognizedLine[]): RecognizedLine[] {
  return lines.flatMap(({ text: own, words }) => {
    const head = words.at(-1);
    if (!head) return [];
    const start = /^.*[=:"'<(](?=\w)/.exec(head.text)?.[0].length ?? 0;
    const value = head.text.slice(start);
    const isCut = /\w-$/.test(value);
    const isKeyStart = startsKey(value);
    if (!isCut && !isKeyStart && !(value.length >= SHORTEST_PIECE && isRandom(value))) return [];
    // A column of short numbers looks like a key that fills its lines.
    const mayFillLine = isCut || isKeyStart || head.text.length >= SHORTEST_TOKEN;
    const rightmost = head.x + (mayFillLine ? head.height : -head.height);
    const widest = (WIDEST_LETTER * head.width) / head.text.length;
    const below = lines
      .flatMap((line) => line.words.slice(0, 1))
      .filter(({ x, y }) => x < rightmost && y > head.y + head.height / 2 && y < head.y + 2.2 * head.height)
      .filter(({ width, text }) => width / text.length < widest);
    const rowStart = rowStartBefore(head, lines);
    const starts = [words[0]!.x, ...rowStart];
    // OCR may have lost the bullet before the first word.
    const indent = (mayFillLine ? WIDEST_BULLET : 1) * head.height;
    const [tail] = starts.flatMap((start) => below.find(({ x }) => Math.abs(x - start) <= indent) ?? []);
    if (!tail) return [];
    const isOwnValue = startsKey(tail.text) || /=\w/.test(tail.text);
    const isToken = rowStart.length > 0 && value.length >= SHORTEST_TOKEN && isRandom(value);
    const isEnd =
      (isKeyStart || isToken) && lines.some((line) => line.words[0] === tail && LAST_LETTERS.test(line.text));
    const isKey = isEnd || (tail.text.length >= SHORTEST_PIECE && isRandom(tail.text) && !isOwnValue);
    const isAddress = /[a-z][\w.@-]*-$/i.test(head.text) && (head.text + tail.text).includes('@');
    if (!isKey && !isAddress) return [];
    // OCR may have split the key's prefix off.
    const mended = isKey
      ? repairsOf({ text: own, splits: [] }).find(({ end }) => end === own.length)
      : undefined;
    const text = (mended?.text ?? value) + tail.text;
    const [phrase] = phrasesOf({ text: head.text, words: [head] });
    return [lineOf(phrase!, { start, end: head.text.length, text }), { text, words: [{ ...tail, text }] }];
  });
}

/** A terminal wraps a row of several columns as a whole, but only a word that reaches its margin. */
function rowStartBefore(head: PhysicalRect, lines: readonly RecognizedLine[]): number[] {
  const words = lines.flatMap((line) => line.words);
  const rightOf = ({ x, width }: PhysicalRect) => x + width;
  const near = words.filter(({ y }) => Math.abs(y - head.y) < NEAR_ROWS * head.height);
  if (near.some((word) => word.x < rightOf(head) && rightOf(word) > rightOf(head) + head.height / 2))
    return [];
  return near.filter(({ y }) => Math.abs(y - head.y) < head.height / 2).map(({ x }) => x);
}
