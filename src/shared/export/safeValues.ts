import type { TextLook } from './template';

/** A design may come from a shared file: these keep its values from becoming markup or style rules. */

export function num(value: number, low: number, high: number): number {
  return Number.isFinite(value) ? Math.min(high, Math.max(low, value)) : low;
}

export function safeColor(text: string, fallback = 'transparent'): string {
  const color = text.trim();
  return /^#(?:[\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.test(color) ? color : fallback;
}

/** The text when it is an embedded picture, else nothing. */
export function safeImage(text: string): string {
  const head = /^data:image\/(?:png|jpeg|gif|webp|svg\+xml);base64,/.exec(text);
  return head && !/[^\w+/=]|_/.test(text.slice(head[0].length)) ? text : '';
}

/** Faces of like measure, for machines that lack the family itself. */
const STAND_INS: Record<string, string> = {
  Cambria: "Caladea, 'Liberation Serif', ",
  Georgia: "Gelasio, C059, 'Liberation Serif', ",
  Garamond: "'EB Garamond', 'Liberation Serif', ",
  'Times New Roman': "'Liberation Serif', ",
  Consolas: "'Liberation Mono', ",
};

export const CODE_FONTS = "Consolas, 'Liberation Mono', monospace";

export function safeFont(family: string): string {
  const name = family.replace(/[^\w -]|_/g, '').trim();
  return `${name ? `'${name}', ${STAND_INS[name] ?? ''}` : ''}'Segoe UI', Arial, sans-serif`;
}

export function lookCss({ font, size, bold, italic, color }: TextLook): string {
  return [
    `font-family: ${safeFont(font)}`,
    `font-size: ${num(size, 4, 200)}pt`,
    `font-weight: ${bold ? 700 : 400}`,
    `font-style: ${italic ? 'italic' : 'normal'}`,
    `color: ${safeColor(color, '#0f172a')}`,
  ].join('; ');
}
