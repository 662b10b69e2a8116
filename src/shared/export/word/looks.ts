import type { IBorderOptions, IShadingAttributesProperties } from 'docx';
import { safeColor } from '../safeValues';
import type { TextLook } from '../template';
import { half } from './units';

/** Six upper-case digits without "#"; an alpha pair is dropped. */
export function hex(color: string, fallback = '1F66DD'): string {
  const digits = safeColor(color, '').slice(1).toUpperCase();
  return digits.length === 3 ? digits.replace(/./g, '$&$&') : digits.slice(0, 6) || fallback;
}

/** Mixes six digits with white. */
export function tint(color: string, amount: number): string {
  return color.replace(/../g, (pair) => {
    const channel = Number.parseInt(pair, 16);
    const mixed = Math.round(channel + (255 - channel) * amount);
    return mixed.toString(16).padStart(2, '0').toUpperCase();
  });
}

export function runLook({ font, size, bold, italic, color }: TextLook) {
  return { font, size: half(size), bold, italics: italic, color: hex(color, '0F172A') };
}

export const shade = (fill: string): IShadingAttributesProperties => ({ type: 'clear', color: 'auto', fill });

/** `size` is in eighths of a point, `space` (to the text) in points. */
export function rule(size: number, color: string, space?: number): IBorderOptions {
  return { style: 'single', size, color, space };
}

export const allSides = (side: IBorderOptions) => ({ top: side, bottom: side, left: side, right: side });

export const tableBorders = (line: IBorderOptions) => ({
  ...allSides(line),
  insideHorizontal: line,
  insideVertical: line,
});

const NONE: IBorderOptions = { style: 'none', size: 0, color: 'auto' };

export const noBorders = tableBorders(NONE);

/** For a paragraph that Word needs but that must take no room. */
export const HAIRLINE = { before: 0, after: 0, line: 20, lineRule: 'exact' } as const;
