import type { OcrLine } from './capture';
import type { ImagePoint, ImageRect } from './geometry';
import { growRect, rectContains, rectsIntersect, roundRect, unionRects } from './rects';

/** A recognised word and its place in the text. */
export interface PickedWord {
  line: number;
  index: number;
  text: string;
  box: ImageRect;
}

export function allWords(lines: readonly OcrLine[]): PickedWord[] {
  return lines.flatMap(({ words, further }, line) =>
    (further ? [] : words).map(({ text, x, y, width, height }, index) => ({
      line,
      index,
      text,
      box: { x, y, width, height },
    })),
  );
}

export function wordAt(lines: readonly OcrLine[], point: ImagePoint, tolerance = 3): PickedWord | undefined {
  return allWords(lines).find(({ box }) => rectContains(box, point, tolerance));
}

export function wordsIn(lines: readonly OcrLine[], area: ImageRect): PickedWord[] {
  return allWords(lines).filter(({ box }) => rectsIntersect(box, area));
}

export function pickedText(words: readonly PickedWord[]): string {
  const lines = [...new Set(words.map(({ line }) => line))].sort((a, b) => a - b);
  const textOf = (line: number) => words.filter((word) => word.line === line).map(({ text }) => text);
  return lines.map((line) => textOf(line).join(' ')).join('\n');
}

/** One box for each run of neighbouring words. */
export function coverBoxes(words: readonly PickedWord[], pad = 2): ImageRect[] {
  const runs: PickedWord[][] = [];
  for (const word of words.toSorted((a, b) => a.line - b.line || a.index - b.index)) {
    const run = runs.at(-1);
    const last = run?.at(-1);
    if (run && last?.line === word.line && last.index + 1 === word.index) run.push(word);
    else runs.push([word]);
  }
  return runs.map((run) => roundRect(growRect(unionRects(run.map(({ box }) => box))!, pad)));
}
