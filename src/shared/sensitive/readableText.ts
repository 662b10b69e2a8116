import type { OcrLine, OcrWord } from '../capture';
import type { Rect } from '../geometry';
import { centerOf, growRect, rectContains, rectsIntersect } from '../rects';
import { letterEdges } from './letterEdges';
import { TEXT_PAD } from './textAreas';

/** Stands for a letter under a blur. */
export const HIDDEN = '•';

/**
 * The first line of text that was read, but not scanned for personal info. Being a line of its own, it stays when the text
 * is made anew from its words. Neither readers nor searches see it.
 */
export const UNSCANNED: OcrLine = { text: '\u200b', words: [] };

export const isScanned = (text: string | null): text is string =>
  text !== null && !text.startsWith(UNSCANNED.text);

/** Takes the place of a text when nothing tells which part of it is hidden, until its picture is read again. */
export const unreadText = (text: string | null): string =>
  isScanned(text) ? HIDDEN : UNSCANNED.text + HIDDEN;

/** Recognised text as far as the blurs on its picture leave it readable. */
export function readableText(lines: readonly OcrLine[], blurs: readonly Rect[]): OcrLine[] {
  return lines.map((line) => {
    const words = line.words.map((word) => masked(word, readablePart(word, blurs)));
    const isHidden = words.some((word, place) => word.text !== line.words[place]!.text);
    return { ...line, text: isHidden ? words.map((word) => word.text).join(' ') : line.text, words };
  });
}

export function joinLines(lines: readonly OcrLine[]): string {
  return lines
    .filter((line) => !line.further)
    .map((line) => line.text)
    .join('\n');
}

/** Hidden letters get equal widths: their own would tell which they are. */
function masked(word: OcrWord, text: string): OcrWord {
  if (!text.includes(HIDDEN)) return word;
  const { letters, ...rest } = word;
  const edges = letterEdges(word);
  if (!edges) return { ...rest, text };
  const starts = Array.from(text.matchAll(new RegExp(`${HIDDEN}+|.`, 'gs')), ({ index, 0: part }) => {
    const [start, end] = [edges[index]!, edges[index + part.length]!];
    return part.split('').map((_, at) => start + ((end - start) * at) / part.length);
  });
  return { ...rest, text, letters: starts.flat() };
}

function readablePart(word: OcrWord, blurs: readonly Rect[]): string {
  const over = blurs.filter((blur) => rectsIntersect(blur, word));
  if (over.length === 0) return word.text;
  const edges = letterEdges(word);
  const isHidden = (at: number) => {
    // The room around a blurred text may reach into the next row, but hides nothing there.
    if (!edges) return over.some((blur) => rectsIntersect(growRect(blur, -TEXT_PAD), word));
    const middle = centerOf({ ...word, x: edges[at]!, width: edges[at + 1]! - edges[at]! });
    return over.some((blur) => rectContains(blur, middle));
  };
  return word.text
    .split('')
    .map((letter, at) => (isHidden(at) ? HIDDEN : letter))
    .join('');
}
