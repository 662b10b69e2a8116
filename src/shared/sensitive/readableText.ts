import type { OcrLine, OcrWord } from '../capture';
import type { Rect } from '../geometry';
import { centerOf, rectContains, rectsIntersect } from '../rects';

/** Stands for a letter under a blur. */
export const HIDDEN = '•';

/** Recognised text as far as the blurs on its picture leave it readable. */
export function readableText(lines: readonly OcrLine[], blurs: readonly Rect[]): OcrLine[] {
  return lines.map((line) => {
    const words = line.words.map((word) => ({ ...word, text: readablePart(word, blurs) }));
    const isHidden = words.some((word, place) => word.text !== line.words[place]!.text);
    return { text: isHidden ? words.map((word) => word.text).join(' ') : line.text, words };
  });
}

export function joinLines(lines: readonly OcrLine[]): string {
  return lines.map((line) => line.text).join('\n');
}

function readablePart(word: OcrWord, blurs: readonly Rect[]): string {
  const over = blurs.filter((blur) => rectsIntersect(blur, word));
  if (over.length === 0) return word.text;
  const letters = [...word.text];
  const width = word.width / letters.length;
  return letters
    .map((letter, place) => {
      const middle = centerOf({ ...word, x: word.x + place * width, width });
      return over.some((blur) => rectContains(blur, middle)) ? HIDDEN : letter;
    })
    .join('');
}
