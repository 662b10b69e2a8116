import { textWidth } from '../textWidth';
import type { CalloutMark, TextMark, TextStyle } from '.';

export const FONT_FAMILY = "'Segoe UI', system-ui, sans-serif";

export function lineHeight(style: TextStyle): number {
  return Math.round(style.fontSize * 1.3);
}

/** The inner margin on every side of a text box. */
export function textPadding(style: TextStyle): number {
  return Math.round(style.fontSize * 0.45);
}

type Measure = (text: string) => number;

const splitsCharacter = (text: string, at: number) =>
  /^[\uD800-\uDBFF][\uDC00-\uDFFF]$/.test(text.slice(at - 1, at + 1));

/** How many characters of `text` fit into `maxWidth`; at least one. */
function fittingLength(text: string, maxWidth: number, measure: Measure): number {
  const fits = (length: number) => measure(text.slice(0, length)) <= maxWidth;
  let most = 1;
  while (most < text.length && fits(most)) most = Math.min(text.length, most * 2);
  if (most === text.length && fits(most)) return most;
  let least = Math.max(1, Math.floor(most / 2));
  while (most - least > 1) {
    const middle = (least + most) >> 1;
    if (fits(middle)) least = middle;
    else most = middle;
  }
  if (!splitsCharacter(text, least)) return least;
  return least > 1 ? least - 1 : 2;
}

function wrapParagraph(paragraph: string, maxWidth: number, measure: Measure): string[] {
  const lines: string[] = [];
  let line = '';
  for (const token of paragraph.match(/\s+|\S+/g) ?? []) {
    const started = line.trim() !== '';
    if (started && measure((line + token).trimEnd()) <= maxWidth) {
      line += token;
      continue;
    }
    if (started) lines.push(line.trimEnd());
    line = started ? token.trimStart() : line + token;
    while (line.trimEnd().length > 1) {
      const text = line.trimEnd();
      const length = fittingLength(text, maxWidth, measure);
      if (length >= text.length) break;
      lines.push(text.slice(0, length));
      line = line.slice(length);
    }
  }
  return [...lines, line.trimEnd()];
}

/** Office programs write a vertical tab for a line break inside a paragraph. */
export const LINE_BREAKS = /\r\n|[\n\v\f\r\u2028\u2029]/g;

/** Words move to the next line whole; a word wider than the box is broken. */
export function wrapLines(text: string, maxWidth: number, measure: Measure): string[] {
  return text.split(LINE_BREAKS).flatMap((paragraph) => wrapParagraph(paragraph, maxWidth, measure));
}

interface TextLayout {
  lines: string[];
  /** The box height the lines need. */
  height: number;
}

export function layoutText(text: string, width: number, style: TextStyle): TextLayout {
  const padding = textPadding(style);
  const font = { ...style, family: FONT_FAMILY, size: style.fontSize };
  const lines = wrapLines(text, Math.max(10, width - 2 * padding), (part) => textWidth(part, font));
  return { lines, height: lines.length * lineHeight(style) + 2 * padding };
}

/** The lines of `layoutText` as places in the text, which has line feeds only. */
export function lineRanges(text: string, width: number, style: TextStyle): { from: number; to: number }[] {
  let start = 0;
  return text.split('\n').flatMap((paragraph) => {
    const before = start;
    start += paragraph.length + 1;
    let end = 0;
    return layoutText(paragraph, width, style).lines.map((line) => {
      const at = paragraph.indexOf(line, end);
      end = at + line.length;
      return { from: before + at, to: before + end };
    });
  });
}

/** A text is as high as its lines; a bubble may be higher. */
export function textBoxHeight({ kind, text, width, height, textStyle }: TextMark | CalloutMark): number {
  const needed = layoutText(text, width, textStyle).height;
  return kind === 'callout' ? Math.max(height, needed) : needed;
}
