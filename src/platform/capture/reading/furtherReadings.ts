// Readings that are derived from those of the OCR engine. They serve only to find sensitive text.
import type { PhysicalRect } from '../../types';
import { intersect } from '../rects';
import type { RecognizedLine } from '../types';
import { type KnownValue, knownReadings } from './knownValues';
import type { HasInk } from './lostUnderscores';
import { ENDINGS, isRandom, type Repaired, repairsOf, startsKey } from './misreadings';
import { goesOnBeside, goesOnIn, lineOf, type Phrase, phrasesOf } from './phrases';

const DOMAIN = new RegExp(
  `\\b(?:[\\w+-]+ ?[.,] ?){0,4}[\\w+-]{4,}(?:(?: ?[.,] ?| (?=co[.,]))(?:${ENDINGS})\\b)+`,
  'g',
);
const LONG_NUMBER = /(?<![\w.,])\d(?:[ -]?\d){12,18}(?!\w)/g;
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
const DISPUTED = 2;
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
  hasInk: HasInk,
  known: readonly KnownValue[] = [],
): RecognizedLine[] {
  const [ones, others] = [first.flatMap(phrasesOf), second.flatMap(phrasesOf)];
  const repaired = [...ones, ...others].flatMap((phrase) =>
    [...rejoined(phrase), ...repairsOf(phrase.text), ...withAtSign(phrase, hasInk)].map((repair) =>
      lineOf(phrase, repair),
    ),
  );
  const numbers = others.flatMap(longNumbers);
  const blended = ones.flatMap(longNumbers).flatMap((number) => blends(number, numbers));
  const told = [...knownReadings(ones, known), ...knownReadings(others, known)];
  return [
    ...told,
    ...repaired,
    ...blended,
    ...unwrapped(first),
    ...unwrapped(second),
    ...[ones, others].flatMap(wrappedNumbers),
  ];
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

/** Only its key is a secret. */
function isKeyForHost(text: string): boolean {
  const key = text.slice(0, Math.max(0, text.indexOf('@')));
  return key.length >= SHORTEST_TOKEN || startsKey(key);
}

function rejoined({ text, splits }: Phrase): Repaired[] {
  return Array.from(text.matchAll(/\S*[^\s.,]/g), ({ 0: word, index }) => ({
    start: index,
    end: index + word.length,
    text: word,
  })).filter(({ start, end }) => splits.some((at) => at > start && at < end));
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
    const mended = isKey ? repairsOf(own).find(({ end }) => end === own.length) : undefined;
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

/** A small at sign is read as "l" or as a capital, and the address then looks like a host name. */
function withAtSign({ text, letters }: Phrase, hasInk: HasInk): Repaired[] {
  return Array.from(text.matchAll(DOMAIN)).flatMap(({ 0: match, index: start }) => {
    if (/[@/]/.test(text[start - 1] ?? '')) return [];
    const sign = Array.from(match.matchAll(/(?<=[a-z\d])(?:l|[BRE]{1,2})(?=[a-z][a-z-]+ ?[., ])/g)).find(
      ({ 0: letter, index }) =>
        letter === 'l' ? isRound(letters[start + index]!, hasInk) : !/^[A-IK-Z]/.test(match),
    );
    if (!sign) return [];
    const address = `${match.slice(0, sign.index)}@${match.slice(sign.index + sign[0].length)}`;
    return [{ start, end: start + match.length, text: address.replace(/[ .,]+/g, '.') }];
  });
}

/** An "l" is a stem; the top of an at sign is an arch. A letter's place is known only to within its neighbours. */
function isRound({ x, y, width, height }: PhysicalRect, hasInk: HasInk): boolean {
  const drop = Math.max(2, Math.round(height / 5));
  for (const top of [y, y + 1]) {
    for (let left = Math.round(x - width); left < x + 1.5 * width; left++) {
      if (hasInk(left - 1, top)) continue;
      let right = left - 1;
      while (right < left + 2 * width && hasInk(right + 1, top)) right++;
      const hasLeg = (...columns: number[]) =>
        [drop - 1, drop].every((down) => columns.some((column) => hasInk(column, top + down)));
      const isOpen = !hasInk((left + right) >> 1, top + 1) || !hasInk((left + right) >> 1, top + 2);
      if (right - left >= 2 && isOpen && hasLeg(left - 1, left - 2) && hasLeg(right + 1, right + 2))
        return true;
    }
  }
  return false;
}

function longNumbers(phrase: Phrase): RecognizedLine[] {
  return Array.from(phrase.text.matchAll(LONG_NUMBER), ({ 0: match, index }) =>
    lineOf(phrase, { start: index, end: index + match.length, text: match.replace(/\D/g, '') }),
  );
}

/** One wrong digit fails a card's checksum. Where both readings have one, the number is a blend of the two. */
function blends({ text, words: [word] }: RecognizedLine, others: RecognizedLine[]): RecognizedLine[] {
  const other = others.find(
    (one) => one.text.length === text.length && intersect(one.words[0]!, word!),
  )?.text;
  const disputed = other ? [...text].flatMap((digit, at) => (digit === other[at] ? [] : [at])) : [];
  if (!other || disputed.length !== DISPUTED) return [];
  return disputed.map((at) => {
    const blend = text.slice(0, at) + other[at] + text.slice(at + 1);
    return { text: blend, words: [{ ...word!, text: blend }] };
  });
}
