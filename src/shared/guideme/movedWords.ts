import type { OcrLine, OcrWord } from '../capture';
import type { Point, Rect } from '../geometry';
import { centerOf } from '../rects';

/** So many words around a place tell how far its surroundings have moved. */
const NEIGHBOURS = 3;
/** Shorter words are too often misread. */
const MIN_NEIGHBOUR = 3;

export interface MovedWord {
  from: Point;
  by: Point;
}

/** The words that each screenshot shows just once. */
export function movedWords(before: readonly OcrLine[], now: readonly OcrLine[]): MovedWord[] {
  const [old, fresh] = [before, now].map(onlyWords) as [Map<string, OcrWord>, Map<string, OcrWord>];
  return [...old].flatMap(([text, word]) => {
    const there = fresh.get(text);
    return there ? [{ from: centerOf(word), by: { x: there.x - word.x, y: there.y - word.y } }] : [];
  });
}

function onlyWords(lines: readonly OcrLine[]): Map<string, OcrWord> {
  const words = new Map<string, OcrWord>();
  const repeated = new Set<string>();
  for (const word of lines.flatMap((line) => line.words)) {
    if (words.has(word.text)) repeated.add(word.text);
    words.set(word.text, word);
  }
  return new Map([...words].filter(([text]) => text.length >= MIN_NEIGHBOUR && !repeated.has(text)));
}

/** How far most of the nearest words have moved. */
export function shiftAround(place: Rect, words: readonly MovedWord[]): Point | null {
  const centre = centerOf(place);
  const away = ({ from }: MovedWord) => Math.hypot(from.x - centre.x, from.y - centre.y);
  const nearest = words.toSorted((a, b) => away(a) - away(b)).slice(0, NEIGHBOURS);
  const middle = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]!;
  return nearest.length > 0
    ? { x: middle(nearest.map(({ by }) => by.x)), y: middle(nearest.map(({ by }) => by.y)) }
    : null;
}
