import type { OcrLine } from '../capture';
import { escapeRegExp } from '../escapeRegExp';
import type { ImageRect, Size } from '../geometry';
import { lineSpans, spanBox, type WordSpan } from '../sensitive/textAreas';

/** Shorter ends and beginnings are found in many other texts. */
const FEWEST_LETTERS = 3;

interface TextPart {
  /** With the room that the missing letters would take up. */
  place: ImageRect;
  /** False when it may as well be a part of another text. */
  isSure: boolean;
}

/** Addresses write names too, but only as a part of their own text. */
const WORD = /[\p{L}\p{N}•](?:\S*[\p{L}\p{N}•])?/gu;

const wordsOf = (text: string): string[] => text.toLowerCase().match(WORD) ?? [];

/** The same for “Keller, Anna” as for “Anna Keller”. */
export const inAnyOrder = (text: string) => wordsOf(text).toSorted().join(' ');

/** “Keller, Anna” and “Keller Anna” for “Anna Keller”. */
export function turnedForms(text: string): string[] {
  const words = wordsOf(text);
  return words.slice(1).flatMap((_, at) => {
    const [first, last] = [words.slice(0, at + 1).join(' '), words.slice(at + 1).join(' ')];
    return [`${last}, ${first}`, `${last} ${first}`];
  });
}

/** Finds the words of a text side by side, in whatever order, and with `isAlone` only where no other words are close. */
export function findTurned(text: string, lines: readonly OcrLine[], isAlone = false): ImageRect[] {
  const wanted = inAnyOrder(text);
  const { length } = wordsOf(text);
  return lines.flatMap((line) => {
    const { text: read, spans } = lineSpans(line);
    const words = Array.from(
      read.matchAll(WORD),
      ({ index, 0: word }) => [index, index + word.length] as const,
    );
    return words.flatMap(([start], at) => {
      const end = words[at + length - 1]?.[1];
      if (!end || inAnyOrder(read.slice(start, end)) !== wanted) return [];
      const place = spanBox(spans, start, end)!;
      const isClose = ({ word }: WordSpan) =>
        Math.max(word.x - place.x - place.width, place.x - word.x - word.width) < place.height / 2;
      const [own, others] = [true, false].map((isOwn) =>
        spans.filter((span) => (span.end > start && span.start < end) === isOwn),
      );
      // Recognition may read two cells as one line.
      const isApart = own!.some(({ word }, next) => {
        const last = own![next - 1]?.word;
        return last && word.x - last.x - last.width > place.height;
      });
      return isApart || (isAlone && others!.some(isClose)) ? [] : place;
    });
  });
}

/**
 * Finds the words of a text in lines that have all of them, if not side by side. In other lines finds the end or the
 * beginning that is left where the edge of the picture, or of a list, has cut the text off.
 */
export function findRests(text: string, lines: readonly OcrLine[], picture: Size): TextPart[] {
  const alone = (part: string) => new RegExp(`(?<![\\p{L}\\p{N}]\\S*)${part}(?!\\S*[\\p{L}\\p{N}])`, 'giu');
  const anyOf = (parts: string[]) => `(?:${parts.map(escapeRegExp).join('|') || '(?!)'})`;
  const words = wordsOf(text);
  // The longest come first. The letter at the cut is often misread.
  const cuts = Array.from(text, (_, at) => at).slice(1, 1 - FEWEST_LETTERS);
  const end = alone(`\\S?${anyOf(cuts.map((at) => text.slice(at)))}`);
  const beginning = alone(`${anyOf(cuts.map((at) => text.slice(0, -at)))}\\S?`);

  return lines.flatMap((line): TextPart[] => {
    const { text: read, spans } = lineSpans(line);
    const all = wordsOf(read);
    if (words.every((word) => all.includes(word)))
      return words.flatMap((word) => findTurned(word, [line])).map((place) => ({ place, isSure: true }));

    const has = (part: string) => new RegExp(escapeRegExp(part), 'iu').test(read);
    const cutOff = (pattern: RegExp, missing: 'before' | 'after') =>
      Array.from(read.matchAll(pattern)).flatMap(({ index, 0: found }) => {
        const to = index + found.length;
        const part = spanBox(spans, index, to)!;
        const place = spanBox(spans, index, to, { [missing]: text.length - found.length })!;
        const left = spans.findLast((span) => span.end <= index)?.word;
        const right = spans.find((span) => span.start >= to)?.word;
        const [beside, gap] =
          missing === 'before'
            ? [left, part.x - (left ? left.x + left.width : 0)]
            : [right, (right?.x ?? picture.width) - part.x - part.width];
        const isClose = gap < part.height / 2;
        // Beside another word it is no rest, but belongs to that, as the surname of somebody else.
        return beside && isClose ? [] : [{ place, isSure: isClose }];
      });
    // Compiling one of these patterns takes longer than looking for its shortest part in all lines.
    return [
      ...(has(text.slice(-FEWEST_LETTERS)) ? cutOff(end, 'before') : []),
      ...(has(text.slice(0, FEWEST_LETTERS)) ? cutOff(beginning, 'after') : []),
    ];
  });
}
