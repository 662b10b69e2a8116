// Finds values in OCR lines whose true text a program has told: misread, cut off or wrapped ones too.

import type { RecognizedLine } from '../types';
import { goesOnIn, lineOf, type Phrase } from './phrases';

const MOST_KEPT = 300;
/** Scans run behind the capture. */
const KEPT_MS = 15 * 60_000;
const SHORTEST = 7;
/** The share of its characters that may be misread. */
const MISREAD = 0.2;
const MISREAD_NAME = 0.4;
/** Without its at sign an address is a mere host name. */
const AT_SIGN = 3;
/** What is cut off earlier gives nothing away. */
const SHORTEST_START = 12;
/** A tab fades its last letters out, and OCR loses them. */
const FADED_LETTERS = 2;

/** After the words that stood before it, the first letters of a value are enough to know it by. */
const LEAD = 12;
const FIRST_LETTERS = 3;

export interface KnownValue {
  value: string;
  /** What stands before it in a text, such as a tab's title. */
  lead: string;
}

/** The sensitive values that were looked for lately. Only in memory. */
export class KnownValues {
  private readonly values = new Map<string, KnownValue>();
  private expiry: NodeJS.Timeout | undefined;

  /** `shown` are texts in which they may stand. */
  note(values: readonly string[], shown: readonly string[]): void {
    for (const value of values) {
      const text = shown.find((one) => one.indexOf(value) > 0) ?? '';
      this.values.delete(value);
      this.values.set(value, { value, lead: text.slice(0, text.indexOf(value)).slice(-LEAD) });
    }
    for (const oldest of this.values.keys()) if (this.values.size > MOST_KEPT) this.values.delete(oldest);
    clearTimeout(this.expiry);
    this.expiry = setTimeout(() => this.values.clear(), KEPT_MS).unref();
  }

  get all(): KnownValue[] {
    return [...this.values.values()];
  }
}

const ALIKE = ['o0q', 'l1i|!', 's5', 'b8', 'z2', 'g9', '.,', '-–—~_', ':;', '@©®'];
const FOLDED = new Map(ALIKE.flatMap((set) => [...set].map((char) => [char, set[0]!] as const)));

/** A text without blanks and with look-alikes made equal, and where each of its characters came from. */
interface Folded {
  text: string;
  places: number[];
  /** Where its words end. */
  ends: number[];
}

function folded(text: string): Folded {
  const places = text.split('').flatMap((char, at) => (char === ' ' ? [] : [at]));
  const chars = places.map((at) => text[at]!.toLowerCase()[0]!).map((char) => FOLDED.get(char) ?? char);
  const ends = [...places.keys()].filter((at) => places[at + 1] !== places[at]! + 1).map((at) => at + 1);
  return { text: chars.join(''), places, ends };
}

interface Match {
  start: number;
  end: number;
  /** How many characters of the value it holds. */
  length: number;
}

interface Found extends Match {
  /** How many of them are misread or missing. */
  cost: number;
}

const shortestStart = (value: string) =>
  value.includes('@') ? Math.max(SHORTEST, value.indexOf('@') + 2) : SHORTEST_START;

/** Approximate substring search (Sellers): the best place of the value, or else of its longest beginning. */
function search(
  text: string,
  value: string,
  shortest = shortestStart(value),
  ends = [text.length],
): Found | null {
  let costs = new Array<number>(text.length + 1).fill(0);
  let starts = costs.map((_, at) => at);
  let found: Found | null = null;
  for (let length = 1; length <= value.length; length++) {
    const char = value[length - 1]!;
    const loss = char === '@' ? AT_SIGN : 1;
    const [row, from] = [[costs[0]! + loss], [0]];
    let best = 0;
    for (let at = 1; at <= text.length; at++) {
      const swapped = costs[at - 1]! + (text[at - 1] === char ? 0 : text[at - 1] === '.' ? loss : 1);
      const cost = Math.min(swapped, costs[at]! + loss, row[at - 1]! + 1);
      from.push(
        cost === swapped ? starts[at - 1]! : cost === costs[at]! + loss ? starts[at]! : from[at - 1]!,
      );
      row.push(cost);
      if (cost <= row[best]!) best = at;
    }
    // The name must be there too, or any word before a host name would do.
    const most = char === '@' ? length * MISREAD_NAME : Infinity;
    [costs, starts] = [row.map((cost) => (cost > most ? Infinity : cost)), from];
    if (row[best]! > value.length * MISREAD) break;
    const isWhole = length === value.length;
    const isCutOff =
      length >= shortest &&
      row[best]! <= (length * MISREAD) / 2 &&
      text[best - 1] === char &&
      ends.some((end) => end >= best && end - best <= FADED_LETTERS + 1);
    if (isWhole || isCutOff) found = { start: from[best]!, end: best, length, cost: row[best]! };
  }
  return found;
}

/** Whether most of these letters have nothing to do with the part of the value that they would have to be. */
function isForeign(letters: string, part: string): boolean {
  const others = [...letters].reduce((rest, letter) => rest.replace(letter, ''), part);
  return 2 * (part.length - others.length) < letters.length;
}

/**
 * The word beside a value would pass for its misread end where a cell cuts the value off, and for its beginning where
 * two values are much alike.
 */
function searchAlone({ text, ends }: Folded, value: string): Match | null {
  const match = search(text, value, undefined, ends);
  const blanks = match ? ends.filter((end) => end > match.start && end < match.end) : [];
  if (!match || match.length < value.length || blanks.length === 0) return match;
  const [first, last] = [blanks[0]!, blanks.at(-1)!];
  const head = /\w*$/.exec(text.slice(ends.findLast((end) => end <= match.start) ?? 0, first))![0];
  if (head.length > FIRST_LETTERS && isForeign(head, value.slice(0, first - match.start))) {
    const rest = search(text.slice(first), value);
    return rest && { ...rest, start: rest.start + first, end: rest.end + first };
  }
  const tail = /^\w*/.exec(
    text.slice(
      last,
      ends.find((end) => end > last),
    ),
  )![0];
  const cutOff = isForeign(tail, value.slice(last - match.end)) ? search(text.slice(0, last), value) : null;
  return cutOff ?? match;
}

function cutOffAfter(lead: string, text: string, value: string): Match | null {
  const match = lead.length >= LEAD / 2 ? search(text, lead + value, lead.length + FIRST_LETTERS) : null;
  if (!match || match.length === lead.length + value.length) return null;
  const length = match.length - lead.length;
  return { start: Math.max(match.start, match.end - length), end: match.end, length };
}

/**
 * Where the value goes on in the next line; null where its field cuts it off, and the letters below would only pass for
 * the misread rest.
 */
function searchWrapped(line: string, next: string, value: string): Match | null {
  const match = search(line + next, value);
  const below = match ? match.end - line.length : 0;
  if (match?.length !== value.length || match.start >= line.length - 1 || below <= 1) return null;
  const alone = search(line, value);
  return alone?.length === value.length && alone.cost - match.cost < below / 2 ? null : match;
}

const pairsOf = (text: string) => Array.from({ length: text.length - 1 }, (_, at) => text.slice(at, at + 2));

/** Many 1s in a row are read as the stems of a few other letters: "amin" for 4111 1111 1111 1111. */
const ONES = /l{10}/;
const STEMS = /[a4lmn]{4,}/;
/** Of a digit with its share of the blanks, in line heights. Real letters are too narrow to fill as much room. */
const NARROWEST_DIGIT = 0.5;

function readAsStems({ letters }: Phrase, { text, places }: Folded, value: string): Match | null {
  const stems = STEMS.exec(text);
  if (!stems) return null;
  const [start, end] = [stems.index, stems.index + stems[0].length];
  const [first, last] = [letters[places[start]!]!, letters[places[end - 1]!]!];
  const isAsWide = last.x + last.width - first.x >= value.length * first.height * NARROWEST_DIGIT;
  return isAsWide ? { start, end, length: value.length } : null;
}

/**
 * A stretch of the phrase, read as the value. The few letters at its ends that belong to a neighbouring word stand for
 * lost ones: any would pass for them.
 */
function readingOf(
  phrase: Phrase,
  from: number,
  to: number,
  { value, text }: { value: string; text: string },
): RecognizedLine[] {
  const goesOn = (at: number) => /\S/.test(phrase.text[at] ?? ' ');
  const match = phrase.text.slice(from, to);
  const [head, tail] = [/^\S*/.exec(match)![0], /\S*$/.exec(match)![0]];
  const isOwn = { head: text.startsWith(folded(head).text), tail: text.endsWith(folded(tail).text) };
  const before = goesOn(from - 1) && head.length <= FIRST_LETTERS && !isOwn.head ? head.length : 0;
  const after = goesOn(to) && tail.length <= FIRST_LETTERS && !isOwn.tail ? tail.length : 0;
  const [start, end] = [before ? from + before + 1 : from, after ? to - after - 1 : to];
  if (start >= end) return [];
  const line = lineOf(phrase, { start, end, text: value });
  const [word] = line.words;
  const letter = word!.width / (end - start);
  word!.x -= Math.round(before * letter);
  word!.width += Math.round((before + after) * letter);
  return [line];
}

/** Each place of a known value, read as that value. */
export function knownReadings(phrases: readonly Phrase[], known: readonly KnownValue[]): RecognizedLine[] {
  const values = known
    .map(({ value, lead }) => ({ value, text: folded(value).text, lead: folded(lead).text }))
    .filter(({ text }) => text.length >= SHORTEST)
    .map((one) => ({ ...one, firstPairs: pairsOf(one.text.slice(0, SHORTEST_START)) }));
  return phrases.flatMap((phrase) => {
    const next = phrases.find((other) => goesOnIn(phrase, other));
    const own = folded(phrase.text);
    const both = next && folded(phrase.text + next.text);
    const pairs = new Set(pairsOf((both ?? own).text));
    return values.flatMap(({ value, text, lead, firstPairs }) => {
      // Spares the search for nearly all values.
      const mayHold = (some: string[]) => some.filter((pair) => pairs.has(pair)).length > some.length / 3;
      const stems = ONES.test(text) ? readAsStems(phrase, own, text) : null;
      if (!stems && !mayHold(firstPairs) && !mayHold(pairsOf(lead))) return [];
      const piece = (part: Phrase, from: number, to: number) => readingOf(part, from, to, { value, text });
      const { length } = own.text;
      const wrapped = both && searchWrapped(own.text, both.text.slice(length), text);
      if (next && wrapped) {
        const end = both.places[wrapped.end - 1]! + 1 - phrase.text.length;
        const head = own.text.slice(wrapped.start);
        // The end of any word would pass for a few misread letters.
        if (head.length <= FIRST_LETTERS && !text.startsWith(head)) return piece(next, 0, end);
        return [...piece(phrase, own.places[wrapped.start]!, phrase.text.length), ...piece(next, 0, end)];
      }
      const match = searchAlone(own, text) ?? stems ?? cutOffAfter(lead, own.text, text);
      if (!match || match.end === match.start) return [];
      const found = piece(phrase, own.places[match.start]!, own.places[match.end - 1]! + 1);
      const beside = phrase.letters[own.places[match.end] ?? -1]?.x ?? Infinity;
      if (match.length < text.length)
        for (const { words } of found) {
          const faded = Math.round(FADED_LETTERS * phrase.letters.at(-1)!.width);
          words[0]!.width = Math.min(words[0]!.width + faded, beside - words[0]!.x);
        }
      return found;
    });
  });
}

/** Parts a line after each known number: in a tight table the figure beside it would pass for its last digits. */
export function partedAfterKnown({ words }: RecognizedLine, known: readonly KnownValue[]): RecognizedLine[] {
  const joined = (some: RecognizedLine['words']) => some.map(({ text }) => text).join(' ');
  const text = joined(words);
  const numbers = known.flatMap(({ value }) => (/\d$/.test(value) && text.includes(value) ? value : []));
  const endsAt = (at: number) => {
    const before = ` ${joined(words.slice(0, at))}`;
    const number = numbers.find((one) => before.endsWith(` ${one}`));
    // It may have been looked for while it was still being typed.
    return number !== undefined && !numbers.some((one) => one.startsWith(`${number} `));
  };
  const starts = words.flatMap((word, at) => (at > 0 && /^\d/.test(word.text) && endsAt(at) ? at : []));
  return [0, ...starts].map((start, index) => {
    const part = words.slice(start, starts[index]);
    return { text: joined(part), words: part };
  });
}
