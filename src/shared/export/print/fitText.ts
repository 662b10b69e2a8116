import { num } from '../safeValues';
import type { CoverText, TemplatePage } from '../template';
import { pageMm } from '../template/parts';
import { PT_MM } from './bands';

/** Mean width of a letter, in font sizes. */
const LETTER_WIDTH = 0.52;
const SMALLEST = 0.5;

/**
 * The font size at which a text should fit its box on the cover. Whoever drew the box saw its own text in
 * it, but not what the placeholders of a guide bring: a long title must not run over what stands below.
 */
export function fittedSize({ look, w, h, lineHeight }: CoverText, text: string, page: TemplatePage): number {
  const size = num(look.size, 4, 200);
  const paper = pageMm(page);
  const width = (paper.width * w) / 100;
  const height = (paper.height * h) / 100;
  for (let fitted = size; fitted > size * SMALLEST; fitted -= 1) {
    if (lineCount(text, width, fitted) * fitted * PT_MM * num(lineHeight, 0.8, 3) <= height) return fitted;
  }
  return size * SMALLEST;
}

/** About how many lines a text takes in a width in millimetres, at a font size in points. */
export function lineCount(text: string, width: number, size: number): number {
  const perLine = Math.max(1, Math.floor(width / (size * PT_MM * LETTER_WIDTH)));
  return text.split('\n').reduce((sum, line) => sum + wrappedLines(line, perLine), 0);
}

/** Words move to the next line whole, but for those that no line can hold. */
function wrappedLines(line: string, perLine: number): number {
  let lines = 1;
  let used = 0;
  for (const { length } of line.split(' ')) {
    const wanted = used > 0 ? used + 1 + length : length;
    if (wanted <= perLine) {
      used = wanted;
    } else {
      lines += Math.ceil(length / perLine) - (used > 0 ? 0 : 1);
      used = length % perLine || perLine;
    }
  }
  return lines;
}
