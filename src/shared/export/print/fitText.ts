import { num } from '../safeValues';
import type { CoverText, TemplatePage } from '../template';
import { pageMm } from '../templateParts';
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
  return text.split('\n').reduce((sum, line) => sum + Math.max(1, Math.ceil(line.length / perLine)), 0);
}
