// Values that go on in the next line: each of their pieces is read as the whole value.
import type { RecognizedLine } from '../types';
import { isRandom, repairsOf, startsKey } from './misreadings';
import { goesOnIn, lineOf, type Phrase } from './phrases';

/** No whole number: a country's or an area's code with too few digits, or less than the four groups of a card. */
const CUT_NUMBER = /^(?:\+(?:\d ?){1,9}|\(\d{3}\)|(?:\d{4} ?){1,3})$/;
/** Shaped like a social security, phone or card number. */
const WHOLE_NUMBER =
  /^(?:\d{3}-\d\d-\d{4}|\(?\d{3}\)?[ -]\d{3}[ -]\d{4}|\+[\d -]{10,17}|\d{4}(?:[ -]\d{4,6}){2,3})$/;
/** The last letters of a key: before the quote that ends it, or alone and no word. */
const LAST_LETTERS =
  /^\w{1,5}["']|^(?=\w*(?:\d[A-Za-z]|[A-Za-z]\d|[a-z][A-Z]))\w{2,5}$|^[b-df-hj-np-tv-xz]{2,5}$/;
/** In line heights. */
const NEAR_ROWS = 6;
const SHORTEST_PIECE = 6;
/** Browsers break words at a hyphen, others anywhere. */
const CUT_ADDRESS = /\w-$|@(?!\S*\.[a-z]{2,})\S*$/;

const isKeyPart = (text: string) => text.length >= SHORTEST_PIECE && isRandom(text);

/** An address or a key. */
export function wrappedWords(phrases: readonly Phrase[]): RecognizedLine[] {
  return phrases.flatMap((phrase) => {
    const row = rowAtMargin(phrase, phrases);
    const [next] = [phrase, ...row].flatMap((start) => phrases.find((other) => goesOnIn(start, other)) ?? []);
    if (!next) return [];
    const [tail = ''] = next.text.split(' ');
    const border = phrase.text.length;
    const isCutAddress = CUT_ADDRESS.test(phrase.text);
    const isCutKey = (head: string) => {
      const isKnown = startsKey(head + tail);
      // Few letters could be a word as well, unless the key's form or the margin tells that it goes on.
      const isEnd = isKeyPart(tail) || ((isKnown || row.length > 0) && LAST_LETTERS.test(next.text));
      return isEnd && (isKnown || head.endsWith('-') || isKeyPart(head));
    };
    return repairsOf({ text: phrase.text + tail, splits: [border] })
      .filter(({ start, end }) => start < border && end > border)
      .filter(({ start, text }) => (text.includes('@') ? isCutAddress : isCutKey(phrase.text.slice(start))))
      .flatMap(({ start, end, text }) => [
        lineOf(phrase, { start, end: border, text }),
        lineOf(next, { start: 0, end: end - border, text }),
      ]);
  });
}

/** A terminal wraps a row of several columns as a whole, but only at its margin. None where a row near it is longer. */
function rowAtMargin(phrase: Phrase, phrases: readonly Phrase[]): Phrase[] {
  const end = phrase.letters.at(-1)!;
  const near = phrases.filter(({ letters: [first] }) => Math.abs(first!.y - end.y) < NEAR_ROWS * end.height);
  const margin = end.x + end.width + end.height / 2;
  const isLonger = ({ letters }: Phrase) => letters[0]!.x < margin && letters.at(-1)!.x > margin;
  if (near.some(isLonger)) return [];
  return near.filter(({ letters: [first] }) => Math.abs(first!.y - end.y) < end.height / 2);
}

export function wrappedNumbers(phrases: readonly Phrase[]): RecognizedLine[] {
  return phrases.flatMap((phrase) => {
    const head = /[+(]?\d[\d ()-]*$/.exec(phrase.text);
    if (!head) return [];
    const next = phrases.find((other) => goesOnIn(phrase, other));
    const tail = next && /^\d[\d -]*\d/.exec(next.text);
    if (!next || !tail) return [];
    const isHyphenated = head[0].endsWith('-');
    const text = head[0] + (isHyphenated ? '' : ' ') + tail[0];
    // Two rows of a column of figures are no such number.
    if (!(isHyphenated || CUT_NUMBER.test(head[0])) || !WHOLE_NUMBER.test(text)) return [];
    return [
      lineOf(phrase, { start: head.index, end: phrase.text.length, text }),
      lineOf(next, { start: 0, end: tail[0].length, text }),
    ];
  });
}
