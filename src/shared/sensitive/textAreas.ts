import type { OcrLine, OcrWord } from '../capture';
import { escapeRegExp } from '../escapeRegExp';
import type { ImageRect, Size } from '../geometry';
import { centerOf, rectContains, roundRect, unionRects } from '../rects';
import { detectSensitive, normalizeOcr, type SensitiveKind } from '.';
import { letterEdges } from './letterEdges';
import { findMisread } from './misreadText';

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
  matchCase?: boolean;
}

/** The query as it stands, but for the blanks beside digits and signs, which OCR loses. */
function literalPattern(phrase: string, { wholeWord, matchCase }: FindTextOptions): RegExp {
  const literal = escapeRegExp(phrase)
    .replace(/(?<!\p{L}) | (?!\p{L})/gu, '\\s*')
    .replaceAll(' ', '\\s+');
  const source = wholeWord ? `(?<![\\p{L}\\p{N}])${literal}(?![\\p{L}\\p{N}])` : literal;
  return new RegExp(source, matchCase ? 'gu' : 'giu');
}

/** Where a text stands, also within longer words. Without options, also where OCR may have misread it. */
export function findTextAreas(
  lines: readonly OcrLine[],
  query: string,
  options: FindTextOptions = {},
  image?: Size,
): ImageRect[] {
  const phrase = query.trim().replace(/\s+/g, ' ');
  if (!phrase) return [];
  const pattern = literalPattern(phrase, options);
  const isExact = options.wholeWord || options.matchCase;
  const areas = lines.flatMap((line) => {
    const { text, spans } = lineSpans(line);
    const places = Array.from(text.matchAll(pattern), ({ index, 0: { length } }) => [index, index + length]);
    for (const [start, end] of isExact ? [] : findMisread(text, phrase))
      if (!places.some((other) => other[0]! < end && start < other[1]!)) places.push([start, end]);
    return places.flatMap(([start, end]) => spanBox(spans, start!, end!, { image }) ?? []);
  });
  return joinReadings(areas);
}

/** The lines come from several readings of the picture, which place the same text a little differently. */
function joinReadings(areas: readonly ImageRect[]): ImageRect[] {
  const joined: ImageRect[] = [];
  for (const area of areas) {
    const place = joined.findIndex(
      (other) => rectContains(other, centerOf(area)) && rectContains(area, centerOf(other)),
    );
    if (place < 0) joined.push(area);
    else joined[place] = unionRects([joined[place]!, area]);
  }
  return joined;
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
