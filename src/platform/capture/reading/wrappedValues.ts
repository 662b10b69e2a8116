// Values that go on in the next line: each of their pieces is read as the whole value.
import type { RecognizedLine } from '../types';
import { isRandom, LAST_PART, misreadValues, startsKey } from './misreadings';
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
const CUT_ADDRESS = new RegExp(`\\w-$|@(?!\\S*\\.${LAST_PART})\\S*$`);
/** An address's part before the at sign. With fewer letters after the dot it could be a file or a host. */
const LONG_NAME = /^[a-z][\w.+-]*\.[a-z]{4,}$/;
/** Bounds the search in a list of hyphenated words. */
const MOST_ROWS = 8;

const isKeyPart = (text: string) => text.length >= SHORTEST_PIECE && isRandom(text);

/** The line that a phrase goes on in: below itself, or else below the row that it ends. */
function nextOf(phrase: Phrase, row: readonly Phrase[], phrases: readonly Phrase[]): Phrase | undefined {
  return [phrase, ...row].flatMap((start) => phrases.find((other) => goesOnIn(start, other)) ?? [])[0];
}

export function wrappedKeys(phrases: readonly Phrase[]): RecognizedLine[] {
  return phrases.flatMap((phrase) => {
    const row = rowAtMargin(phrase, phrases);
    const next = nextOf(phrase, row, phrases);
    if (!next) return [];
    const [tail = ''] = next.text.split(' ');
    const border = phrase.text.length;
    const isCutKey = (head: string) => {
      const isKnown = startsKey(head + tail);
      // Few letters could be a word as well, unless the key's form or the margin tells that it goes on.
      const isEnd = isKeyPart(tail) || ((isKnown || row.length > 0) && LAST_LETTERS.test(next.text));
      return isEnd && (isKnown || head.endsWith('-') || isKeyPart(head));
    };
    return misreadValues({ text: phrase.text + tail, splits: [border] })
      .filter(({ start, end, text }) => start < border && end > border && !text.includes('@'))
      .filter(({ start }) => isCutKey(phrase.text.slice(start)))
      .flatMap((key) => [
        lineOf(phrase, { ...key, end: border }),
        lineOf(next, { ...key, start: 0, end: key.end - border }),
      ]);
  });
}

export const wrappedAddresses = (phrases: readonly Phrase[]) =>
  phrases.flatMap((phrase) => addressFrom([phrase], phrases));

/** The rows of an address that begins in the first of these. */
function addressFrom(rows: readonly Phrase[], phrases: readonly Phrase[]): RecognizedLine[] {
  const read = rows.map(({ text }) => text).join('');
  const isCut = CUT_ADDRESS.test(read);
  const isLongName = rows.length === 1 && LONG_NAME.test(read);
  if (!(isCut || isLongName) || rows.length === MOST_ROWS) return [];
  const last = rows.at(-1)!;
  const next = nextOf(last, rowAtMargin(last, phrases), phrases);
  if (!next) return [];
  const all = [...rows, next];
  const [tail = ''] = next.text.split(' ');
  const found = misreadValues({ text: read + tail, splits: [read.length] }).filter(
    ({ start, end, text }) => text.includes('@') && start < rows[0]!.text.length && end > read.length,
  );
  if (found.length === 0) return tail === next.text ? addressFrom(all, phrases) : [];
  // Above an address in one row, a name may be a value of its own.
  if (all.length === 2 ? isLongName : !isFilled(all)) return [];
  return found.flatMap(({ start, end, text }) => {
    let from = 0;
    return all.map((row) => {
      const place = { start: Math.max(0, start - from), end: Math.min(end - from, row.text.length), text };
      from += row.text.length;
      return lineOf(row, place);
    });
  });
}

/** A word breaks before the end of its column only at a hyphen. */
function isFilled(rows: readonly Phrase[]): boolean {
  const ends = rows.map(({ letters }) => letters.at(-1)!);
  const margin = Math.max(...ends.map(({ x, width }) => x + width));
  return rows
    .slice(0, -1)
    .every(({ text }, at) => text.endsWith('-') || ends[at]!.x + ends[at]!.width + ends[at]!.height > margin);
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
    return numberFrom([{ phrase, start: head.index, end: phrase.text.length }], head[0], phrases);
  });
}

interface NumberRow {
  phrase: Phrase;
  start: number;
  end: number;
}

/** Only a narrow column parts a number in three, and its rows begin below each other. */
function isNarrowColumn(rows: readonly NumberRow[]): boolean {
  const firsts = rows.map(({ phrase, start }) => phrase.letters[start]!);
  const starts = firsts.map(({ x }) => x);
  return Math.max(...starts) - Math.min(...starts) < Math.max(...firsts.map(({ height }) => height));
}

/** The rows of a number that begins with these. */
function numberFrom(rows: readonly NumberRow[], read: string, phrases: readonly Phrase[]): RecognizedLine[] {
  const next = phrases.find((other) => goesOnIn(rows.at(-1)!.phrase, other));
  const tail = next && /^\d[\d -]*\d(?:-$)?/.exec(next.text);
  if (!next || !tail) return [];
  const isHyphenated = read.endsWith('-');
  // Two rows of a column of figures are no such number, and three may look like a card's.
  const isCut = CUT_NUMBER.test(read) && (rows.length === 1 || read.startsWith('+'));
  const all = [...rows, { phrase: next, start: 0, end: tail[0].length }];
  if (!(isHyphenated || isCut) || (all.length > 2 && !isNarrowColumn(all))) return [];
  const text = read + (isHyphenated ? '' : ' ') + tail[0];
  const longer = tail[0] === next.text ? numberFrom(all, text, phrases) : [];
  if (longer.length > 0 || !WHOLE_NUMBER.test(text)) return longer;
  return all.map(({ phrase, start, end }) => lineOf(phrase, { start, end, text }));
}
