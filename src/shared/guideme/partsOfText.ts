import type { OcrLine } from '../capture';
import { escapeRegExp } from '../escapeRegExp';
import type { ImageRect, Size } from '../geometry';
import { unionRects } from '../rects';
import { lineSpans, spanBox } from '../sensitive/textAreas';

/** Shorter ends and beginnings are found in many other texts. */
const FEWEST_LETTERS = 3;

interface TextPart {
  /** With the room that the missing letters would take up. */
  place: ImageRect;
  /** False when it may as well be a part of another text. */
  isSure: boolean;
}

/**
 * Finds the words of a text in lines that have all of them, in whatever order. In other lines finds the end or the
 * beginning that is left where the edge of the picture, or of a list, has cut the text off.
 */
export function findParts(text: string, lines: readonly OcrLine[], picture: Size): TextPart[] {
  // Addresses write names too, but only as a part of their own text.
  const alone = (part: string) => new RegExp(`(?<![\\p{L}\\p{N}]\\S*)${part}(?!\\S*[\\p{L}\\p{N}])`, 'giu');
  const anyOf = (parts: string[]) => `(?:${parts.map(escapeRegExp).join('|') || '(?!)'})`;
  const words = text.match(/[\p{L}\p{N}](?:\S*[\p{L}\p{N}])?/gu) ?? [];
  const patterns = words.map((word) => alone(escapeRegExp(word)));
  // The longest come first. The letter at the cut is often misread.
  const cuts = Array.from(text, (_, at) => at).slice(1, 1 - FEWEST_LETTERS);
  const end = alone(`\\S?${anyOf(cuts.map((at) => text.slice(at)))}`);
  const beginning = alone(`${anyOf(cuts.map((at) => text.slice(0, -at)))}\\S?`);

  return lines.flatMap((line): TextPart[] => {
    const { text: read, spans } = lineSpans(line);
    const all = patterns.map((word) =>
      Array.from(read.matchAll(word), ({ index, 0: found }) => spanBox(spans, index, index + found.length)!),
    );
    if (all.every((places) => places.length > 0)) {
      const found = all.flat().toSorted((a, b) => a.x - b.x);
      const isClose = (place: ImageRect, at: number) =>
        at === 0 || place.x - found[at - 1]!.x - found[at - 1]!.width < place.height;
      const whole = found.length === words.length && found.every(isClose) && unionRects(found);
      return (whole ? [whole] : found).map((place) => ({ place, isSure: true }));
    }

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
    return [...cutOff(end, 'before'), ...cutOff(beginning, 'after')];
  });
}
