// Finds values in OCR lines whose true text a program has told: misread, cut off or wrapped ones too.
import type { RecognizedLine } from '../types';
import { type Alignment, align } from './alignment';
import { type KnownValue, LEAD } from './knownValues';
import { goesOnIn, lineOf, type Phrase } from './phrases';

const SHORTEST = 7;
/** The share of its characters that may be misread. */
const MISREAD = 0.2;
const MISREAD_NAME = 0.4;
/** What is cut off earlier gives nothing away. */
const SHORTEST_START = 12;
/** After the words that stood before it, the first letters of a value are enough to know it by. */
const FIRST_LETTERS = 3;
/** A tab fades its last letters out, and OCR loses them. */
const FADED_LETTERS = 2;

/** What OCR takes for each other: more than only letters of the same shape, as the true text is known here. */
const CONFUSED = ['o0q', 'l1i|!', 's5', 'b8', 'z2', 'g9', '.,', '-–—~_', ':;', '@©®'];
const FOLDED = new Map(CONFUSED.flatMap((set) => [...set].map((char) => [char, set[0]!] as const)));

/** Without blanks, and with look-alikes made equal. */
const fold = (text: string) =>
  text.replace(/\S| /g, (char) => {
    const [small] = char.toLowerCase();
    return char === ' ' ? '' : (FOLDED.get(small!) ?? small!);
  });

/** What is read in a phrase, folded, and where in its text each of the characters stands. */
interface Reading {
  phrase: Phrase;
  text: string;
  places: number[];
}

interface Wanted {
  value: string;
  /** Both folded. */
  text: string;
  lead: string;
}

/** Each place of a known value, read as that value. */
export function knownReadings(phrases: readonly Phrase[], known: readonly KnownValue[]): RecognizedLine[] {
  const values = known
    .map(({ value, lead }): Wanted => ({ value, text: fold(value), lead: fold(lead) }))
    .filter(({ text }) => text.length >= SHORTEST)
    // One may be the beginning of another, looked for while that was still being typed.
    .sort((one, other) => other.text.length - one.text.length);
  const readings = phrases.map((phrase): Reading => {
    const places = Array.from(phrase.text.matchAll(/[^ ]/g), ({ index }) => index);
    return { phrase, text: fold(phrase.text), places };
  });
  const exact = readings.flatMap((reading) => takeExact(reading, values));
  const misread = readings.flatMap((reading) => {
    const next = readings.find(({ phrase }) => goesOnIn(reading.phrase, phrase));
    return likelyValues(reading.text + (next?.text ?? ''), values).flatMap(
      (value) => wrappedIn(reading, next, value) ?? misreadIn(reading, value),
    );
  });
  return [...exact, ...misread];
}

/** Blanks them out, so that no similar value is looked for in their places. */
function takeExact(reading: Reading, values: readonly Wanted[]): RecognizedLine[] {
  return values.flatMap((value) => {
    const { length } = value.text;
    const start = reading.text.indexOf(value.text);
    if (start < 0) return [];
    reading.text = reading.text.replaceAll(value.text, '\0'.repeat(length));
    return [lineAt(reading, { start, end: start + length, from: 0, to: length }, value)];
  });
}

/** Spares the search for nearly all values: those that share few pairs of letters with the text. */
function likelyValues(text: string, values: readonly Wanted[]): Wanted[] {
  const pairsOf = (some: string) => Array.from(some.slice(1), (char, at) => some[at]! + char);
  const pairs = new Set(pairsOf(text));
  const mayHold = (some: string[]) => some.filter((pair) => pairs.has(pair)).length > some.length / 3;
  return values.filter((value) =>
    [value.text.slice(0, SHORTEST_START), value.lead].some((some) => mayHold(pairsOf(some))),
  );
}

/** A value that goes on in the next line; null where it does not. */
function wrappedIn(reading: Reading, next: Reading | undefined, value: Wanted): RecognizedLine[] | null {
  if (!next) return null;
  const border = reading.text.length;
  const match = align(reading.text + next.text, value.text);
  if (match.start >= border || match.end <= border || !isWhole(value.text, match)) return null;
  if (match.score <= align(reading.text, value.text).score + 1) return null;
  const tail = lineAt(next, { ...match, start: 0, end: match.end - border, from: 0 }, value);
  return [lineAt(reading, { ...match, end: border, to: value.text.length }, value), tail];
}

function misreadIn(reading: Reading, value: Wanted): RecognizedLine[] {
  const { text, lead } = value;
  const match = align(reading.text, text);
  const isAddress = hasSign(reading, match, text);
  const shortest = text.includes('@') ? Math.max(SHORTEST, text.indexOf('@') + 2) : SHORTEST_START;
  if (isAddress && (isWhole(text, match) || isCutOff(match, shortest)))
    return [lineAt(reading, match, value)];
  if (lead.length < LEAD / 2) return [];
  const led = align(reading.text, lead + text);
  const to = led.to - lead.length;
  if (to < FIRST_LETTERS || !isCutOff(led, lead.length + FIRST_LETTERS) || goesOn(reading, led)) return [];
  return [lineAt(reading, { start: Math.max(led.start, led.end - to), end: led.end, from: 0, to }, value)];
}

/**
 * Whether something stands in place of an address's "@", if only blanks before the whole rest. Otherwise it would be a name
 * that the address is made of.
 */
function hasSign({ text }: Reading, { start, end, from, to }: Alignment, value: string): boolean {
  const isRead = text.slice(start, end).includes('@') || end - start >= to - from;
  return isRead || !value.includes('@') || to === value.length;
}

function isWhole(value: string, { from, to, score }: Alignment): boolean {
  // Of an address the name must be there too, or any word before its host would do.
  const at = value.indexOf('@');
  const hasName = at < 0 || (from <= at * MISREAD_NAME && to > at);
  return hasName && score >= (1 - 2 * MISREAD) * value.length;
}

/** Whether the beginning of a value stands there. */
function isCutOff({ from, to, score }: Alignment, shortest: number): boolean {
  return to >= shortest && from <= (to * MISREAD) / 2 && score >= (1 - MISREAD) * to;
}

/** Whether the word there is much longer than the match: many words begin with the same few letters. */
const goesOn = ({ phrase, places }: Reading, { end }: Alignment) =>
  /^\S*/.exec(phrase.text.slice(places[end - 1]! + 1))![0].length > FADED_LETTERS + 1;

/** A match read as the value, with the letters at its ends that were misread or lost. */
function lineAt(
  { phrase, places }: Reading,
  { start, end, from, to }: Omit<Alignment, 'score'>,
  { value, text }: Wanted,
): RecognizedLine {
  const isLetter = (at: number) => /\S/.test(phrase.text[at] ?? ' ');
  let first = places[start]!;
  let last = places[end - 1]!;
  /** Letters of the value that are still missing at its ends. */
  let before = from;
  let after = text.length - to;
  for (; before > 0 && isLetter(first - 1); before--) first--;
  for (; after > 0 && isLetter(last + 1); after--) last++;
  const line = lineOf(phrase, { start: first, end: last + 1, text: value });
  const word = line.words[0]!;
  const letter = word.width / (last + 1 - first);
  const faded = last + 1 === phrase.text.length ? Math.min(after, FADED_LETTERS) : 0;
  word.x -= Math.round(before * letter);
  word.width += Math.round((before + faded) * letter);
  return line;
}
