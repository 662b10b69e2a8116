import type { OcrLine, OcrWord } from '../capture';
import { escapeRegExp } from '../escapeRegExp';
import type { ImageRect, Size } from '../geometry';
import { covers, growRect, roundRect, unionRects } from '../rects';
import { detectSensitive, normalizeOcr, type SensitiveKind } from '.';
import { letterEdges } from './letterEdges';
import { inBothCases, usualReadings } from './usualReadings';
import { type CutWord, findWrapped } from './wrappedText';

/** Where texts stand on a screenshot, worked out from the words that text recognition found. */

interface SensitiveArea {
  kind: SensitiveKind;
  text: string;
  bounds: ImageRect;
}

/** A sensitive value exactly as the person typed it. */
export interface TypedSensitiveValue {
  text: string;
  kind: SensitiveKind;
}

/** A word and its place in the line's joined text; `end` is exclusive. */
export interface WordSpan {
  word: OcrWord;
  start: number;
  end: number;
}

/** Around the text, on every side of its area. */
export const TEXT_PAD = 3;

export function lineSpans(line: OcrLine): { text: string; spans: WordSpan[] } {
  const spans: WordSpan[] = [];
  let text = '';
  for (const word of line.words) {
    if (spans.length > 0) text += ' ';
    spans.push({ word, start: text.length, end: text.length + word.text.length });
    text += word.text;
  }
  return { text, spans };
}

interface SpanBoxOptions {
  /** Keeps the box on the picture. */
  image?: Size;
  /** Characters that recognition lost on either side. */
  before?: number;
  after?: number;
}

/** The whole word where the places of its letters are not known: none of the text may stay readable. */
function partOfWord(word: OcrWord, start: number, end: number): ImageRect {
  const { text, x, y, width, height } = word;
  const edges = letterEdges(word) ?? [];
  const left = edges[Math.max(0, start)] ?? x;
  const right = edges[Math.min(end, text.length)] ?? x + width;
  return { x: left, y, width: right - left, height };
}

/** The padded box of the characters from `start` to `end`, which may be a part of one word. */
export function spanBox(
  spans: readonly WordSpan[],
  start: number,
  end: number,
  { image, before = 0, after = 0 }: SpanBoxOptions = {},
): ImageRect | null {
  const hits = spans.filter((span) => span.start < end && start < span.end);
  const found = unionRects(hits.map((hit) => partOfWord(hit.word, start - hit.start, end - hit.start)));
  if (!found) return null;
  const charWidth = ({ word }: WordSpan) => word.width / Math.max(1, word.text.length);
  let left = found.x - before * charWidth(hits[0]!) - TEXT_PAD;
  let right = found.x + found.width + after * charWidth(hits.at(-1)!) + TEXT_PAD;
  let top = found.y - TEXT_PAD;
  let bottom = found.y + found.height + TEXT_PAD;
  if (image) {
    left = Math.max(0, left);
    top = Math.max(0, top);
    right = Math.min(image.width, right);
    bottom = Math.min(image.height, bottom);
  }
  return roundRect({ x: left, y: top, width: right - left, height: bottom - top });
}

interface FindTextOptions {
  wholeWord?: boolean;
  /** Also with `wholeWord`. */
  mayBeMisread?: boolean;
  matchCase?: boolean;
  /** Not as addresses and file names write it. */
  onlyPlain?: boolean;
  /** Not where it goes on in the next line. */
  inOneLine?: boolean;
}

const asWholeWord = (pattern: string) => `(?<![\\p{L}\\p{N}])${pattern}(?![\\p{L}\\p{N}])`;

/** What stands between two words: addresses, file names and mail accounts have no blanks. */
const JOINT = '(?:\\s+|\\s?(?:[+_]|%\\??20)\\s?|[.-])';
/** Addresses also write each sign as its number. */
const inAddresses = (word: string) =>
  word.replace(
    /[!-/:-@[-`{-~]/g,
    (sign) => `(?:${escapeRegExp(sign)}|%${sign.charCodeAt(0).toString(16).toUpperCase()})`,
  );

/** Words with fewer letters to go by would be taken for others. */
const FEWEST_LETTERS = 5;

/** Recognition loses the blank between an amount and its sign, and those beside digits. */
const isSign = (word: string) => !/[\p{L}\p{N}]/u.test(word);
/** Fewer are a part of many other numbers. */
const FEWEST_DIGITS = 4;
const touchesDigit = (word: string, next: string) => /\d$/.test(word) || /^\d/.test(next);

const isLetter = (char: string) => /\p{L}/u.test(char);
/** The longest first, to leave nothing of the text out. */
const anyOf = (texts: readonly string[]) =>
  `(?:${texts
    .toSorted((one, other) => other.length - one.length)
    .map(escapeRegExp)
    .join('|')})`;
/** A name that follows a sign, as in an address, is often read with a zero. */
const casesOf = (char: string) => [...inBothCases(char), ...(char === 'O' ? ['0'] : [])];
const asItStands = (char: string) => anyOf(casesOf(char));
const asUsuallyRead = (char: string) => anyOf([...casesOf(char), ...usualReadings(char)]);

/** Behind letters, OCR takes a digit for one too, or sees both. */
const DIGIT_LIKE: Record<string, string> = { 0: 'OQ', 1: 'I', 2: 'Z', 4: 'A', 5: 'S', 6: 'G', 8: 'B' };
const MIXED_WORD = /^\p{L}.*\d.*$/u;
/** Shorter ones, such as "A4", would be found in many a word. */
const SHORTEST_MIXED = 4;

/** A word's characters as they are usually read. */
function usuallyRead(chars: readonly string[]): string {
  const isMixed = chars.length >= SHORTEST_MIXED && MIXED_WORD.test(chars.join(''));
  return chars
    .map((char) => {
      const letters = isMixed ? DIGIT_LIKE[char] : undefined;
      const read = letters && Array.from(letters, (letter) => [letter, letter + char]);
      return read ? anyOf([char, ...read.flat()]) : asUsuallyRead(char);
    })
    .join('');
}

/** One letter misread as any other, as two, or as none. Built of halves, or the pattern of a long key would be huge. */
function oneMisread(chars: readonly string[], read: (char: string) => string): string {
  if (chars.length === 1) return isLetter(chars[0]!) ? '\\p{L}{0,2}' : '(?!)';
  const halves = [chars.slice(0, chars.length / 2), chars.slice(chars.length / 2)];
  const [left, right] = halves.map((half) => half.map(read).join(''));
  const [inLeft, inRight] = halves.map((half) => oneMisread(half, read));
  return `(?:${inLeft}${right}|${left}${inRight})`;
}

/** A word as it stands, as it is usually read, or with one more letter misread. */
function misread(word: string): string {
  const chars = Array.from(word.normalize('NFC'));
  const letters = chars.filter(isLetter);
  const sure = letters.filter((char) => usualReadings(char).length === 0).length;
  const usual = usuallyRead(chars);
  const anywhere = sure >= FEWEST_LETTERS ? usual : chars.map(asItStands).join('');
  const whole = [usual];
  if (letters.length >= FEWEST_LETTERS)
    whole.push(oneMisread(chars, sure > FEWEST_LETTERS ? asUsuallyRead : asItStands));
  return `(?:${anywhere}|${asWholeWord(`(?:${whole.join('|')})`)})`;
}

/** A word before others. Where those don't match, it isn't tried in other ways, which would take hours for many words. */
const beforeOthers = (word: string, at: number, end: string) =>
  `(?=(?<word${at}>${word}(?!${end})))\\k<word${at}>`;

export interface QueryPattern {
  whole: RegExp;
  /** For texts with a broken word: the end of one line and the start of the next often make up a part of another. */
  alone: RegExp;
  words: {
    anywhere: RegExp;
    complete: RegExp;
    cut: CutWord;
  }[];
}

/** The query as it stands, then as it may have been misread. */
function queryPatterns(
  query: string,
  { wholeWord, matchCase, onlyPlain, mayBeMisread = !wholeWord && !matchCase }: FindTextOptions,
): QueryPattern[] {
  const words = query.trim().split(/\s+/).filter(Boolean);
  if (words.length === 0) return [];
  const isLong = words.join('').length >= FEWEST_DIGITS;
  type Read = (text: string) => string;
  const patternOf = (readWord: Read, readLetter: Read, flags: string, spare = 0): QueryPattern => {
    const parts = words.map(readWord);
    const joint = onlyPlain ? '\\s+' : JOINT;
    const whole = parts.reduceRight((after, part, at) => {
      const mayTouch =
        isSign(words[at]!) || isSign(words[at + 1]!) || (isLong && touchesDigit(words[at]!, words[at + 1]!));
      const endsInLetter = /\p{L}$/u.test(words[at]!);
      const end = !mayTouch ? '[\\p{L}\\p{N}]' : endsInLetter ? '\\p{L}' : '[]';
      return beforeOthers(part, at, end) + (mayTouch ? `(?:${joint})?` : joint) + after;
    });
    const alone = new RegExp(asWholeWord(whole), `g${flags}`);
    return {
      whole: wholeWord ? alone : new RegExp(whole, `g${flags}`),
      alone,
      words: words.map((word, at) => {
        const letters = Array.from(word);
        // The ends of two lines make up many a short word. Others beside it tell whether it is meant.
        const cut = words.length === 1 && letters.length <= FEWEST_LETTERS ? [] : letters;
        return {
          anywhere: new RegExp(parts[at]!, flags),
          complete: new RegExp(`${parts[at]}$`, flags),
          cut: {
            letters: cut.map((letter) => new RegExp(readLetter(letter), `y${flags}`)),
            spare: letters.filter(isLetter).length < FEWEST_LETTERS ? 0 : spare,
          },
        };
      }),
    };
  };
  const asWritten = onlyPlain ? escapeRegExp : inAddresses;
  const exact = patternOf(asWritten, asWritten, matchCase ? 'u' : 'iu');
  return mayBeMisread ? [exact, patternOf(misread, asUsuallyRead, 'u', 1)] : [exact];
}

export function findTextAreas(
  lines: readonly OcrLine[],
  query: string,
  options: FindTextOptions = {},
  image?: Size,
): ImageRect[] {
  const patterns = queryPatterns(query, options);
  const found: ImageRect[] = [];
  // A reading may have taken a word's place for higher or lower.
  const isKnown = (box: ImageRect) => found.some((other) => covers(growRect(other, box.height / 5), box));
  /** One in each row; none for a text that is not in all of them. */
  const boxesOf = (rows: readonly (readonly WordSpan[])[], { index, 0: match }: RegExpExecArray) => {
    const boxes = rows.flatMap((spans) => spanBox(spans, index, index + match.length, { image }) ?? []);
    // A lone “ß” may be read as nothing.
    return match && boxes.length === rows.length ? boxes : [];
  };
  for (const line of lines) {
    const { text, spans } = lineSpans(line);
    for (const [at, { whole, words }] of patterns.entries()) {
      // Compiling the pattern of a long text takes longer than looking for its words in all lines.
      if (!words.every(({ anywhere }) => anywhere.test(text))) continue;
      // Other readings and the second pattern find the same text again.
      const mayBeKnown = line.further || at > 0;
      for (const match of text.matchAll(whole))
        found.push(...boxesOf([spans], match).filter((box) => !(mayBeKnown && isKnown(box))));
    }
  }
  const wrapped = options.inOneLine ? undefined : patterns.at(-1);
  if (wrapped)
    findWrapped(lines, wrapped, (rows, match) => {
      const boxes = boxesOf(rows, match);
      found.push(...boxes.filter((box) => !isKnown(box)));
      return boxes.length > 0;
    });
  return found;
}

export function findSensitiveAreas(
  lines: readonly OcrLine[],
  kinds: Iterable<SensitiveKind>,
  image?: Size,
): SensitiveArea[] {
  const wanted = [...kinds];
  return lines.flatMap((line) => {
    const { text, spans } = lineSpans(line);
    return detectSensitive(normalizeOcr(text), wanted).flatMap((match) => {
      const bounds = spanBox(spans, match.start, match.end, { image });
      return bounds ? [{ kind: match.kind, text: match.text, bounds }] : [];
    });
  });
}

/** Letters and numbers only, each with its position: separators then do not matter when comparing. */
function compact(text: string): { text: string; positions: number[] } {
  const plain = normalizeOcr(text);
  const positions: number[] = [];
  let kept = '';
  for (let i = 0; i < plain.length; i++) {
    const char = plain[i]!;
    if (!/[\p{L}\p{N}]/u.test(char)) continue;
    // A letter whose small form is longer would shift all positions after it.
    const small = char.toLowerCase();
    kept += small.length === 1 ? small : char;
    positions.push(i);
  }
  return { text: kept, positions };
}

interface Piece {
  text: string;
  before: number;
  after: number;
}

const MIN_TYPED = 4;
const MIN_PIECE = 5;
const MIN_PIECE_SHARE = 0.6;

/** The whole value, then ever shorter ends and beginnings of it, for what recognition lost or misread. */
function piecesOf(value: string): Piece[] {
  const { text: target, positions } = compact(value);
  if (target.length < MIN_TYPED) return [];
  const pieces: Piece[] = [{ text: target, before: 0, after: 0 }];
  const shortest = Math.max(MIN_PIECE, Math.ceil(MIN_PIECE_SHARE * target.length));
  for (let length = target.length - 1; length >= shortest; length--) {
    const tail = target.length - length;
    pieces.push({ text: target.slice(tail), before: positions[tail]!, after: 0 });
    pieces.push({
      text: target.slice(0, length),
      before: 0,
      after: value.length - positions[length - 1]! - 1,
    });
  }
  return pieces;
}

export function findTypedAreas(
  lines: readonly OcrLine[],
  values: readonly TypedSensitiveValue[],
  image?: Size,
): SensitiveArea[] {
  const haystacks = lines.map((line) => {
    const { text, spans } = lineSpans(line);
    return { spans, ...compact(text) };
  });
  return values.flatMap((value) => {
    const pieces = piecesOf(value.text);
    return haystacks.flatMap(({ spans, text, positions }) => {
      const piece = pieces.find((candidate) => text.includes(candidate.text));
      if (!piece) return [];
      const at = text.indexOf(piece.text);
      const end = positions[at + piece.text.length - 1]! + 1;
      const bounds = spanBox(spans, positions[at]!, end, { ...piece, image });
      return bounds ? [{ kind: value.kind, text: value.text, bounds }] : [];
    });
  });
}
