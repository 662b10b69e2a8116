import type { Box, Figure, SlideRun, TextBox } from './slide';

export const HEADING_COLOR = '0F172A';
export const TEXT_COLOR = '334155';
export const LINK_COLOR = '1F66DD';

export function hex(color: string): string {
  return /^#[\da-f]{6}$/i.test(color) ? color.slice(1).toUpperCase() : '1F66DD';
}

/** A text box of one run. */
export function label(box: Box, run: SlideRun, options: Partial<TextBox> = {}): TextBox {
  return { kind: 'text', box, paragraphs: [{ runs: [run] }], ...options };
}

export function heading(box: Box, text: string, size: number, options: Partial<TextBox> = {}): TextBox {
  return label(box, { text, size, bold: true, color: HEADING_COLOR }, { title: true, ...options });
}

export const plate = (box: Box, fill: string): Figure => ({ kind: 'rect', box, fill });

export function outlinedPlate(box: Box, color: string): Figure {
  return { ...plate(box, color), line: { color, width: 1 } };
}

/** Scales a picture up or down to the area, and centres it there. */
export function fit(w: number, h: number, [x, y, width, height]: Box): Box {
  const scale = Math.min(width / w, height / h);
  return [x + (width - w * scale) / 2, y + (height - h * scale) / 2, w * scale, h * scale];
}
