import { wrapLines } from '../../annotations/text';
import type { Size } from '../../geometry';
import { textWidth } from '../../textWidth';
import { num, safeFont } from '../safeValues';
import type { CoverText, TextLook } from '../template';
import { PT_MM } from './bands';

/** An estimate. Widths and heights are in millimetres. */
export function textHeight(text: string, look: TextLook, width: number, lineHeight: number): number {
  const font = { ...look, family: safeFont(look.font), size: num(look.size, 4, 200) };
  const lines = wrapLines(text, width / PT_MM, (part) => textWidth(part, font));
  return lines.length * font.size * lineHeight * PT_MM;
}

const SMALLEST = 8;

/** The look of a cover's text, made smaller where its lines would not fit into the box. */
export function fittingLook({ look, lineHeight }: CoverText, text: string, box: Size): TextLook {
  let size = num(look.size, 4, 200);
  // A box may be lower than a single line, which leaves it on purpose.
  const room = Math.max(box.height, size * lineHeight * PT_MM);
  while (size > SMALLEST && textHeight(text, { ...look, size }, box.width, lineHeight) > room) size -= 1;
  return { ...look, size };
}
