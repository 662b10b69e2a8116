import { decodeEntities, escapeHtml } from '../../export/richtext';
import { cutText, textOr } from '../../json';

/** Trimmed and cut, with its line breaks. */
export const cut = (value: unknown, max: number) => cutText(textOr(value, '').trim(), max);

/** The plain text of an answer. Models also write its signs as HTML does. */
export const plain = (value: unknown, max: number) => cut(decodeEntities(textOr(value, '')), max);

/** The same in one line. */
export const clean = (value: unknown, max: number) =>
  cut(decodeEntities(textOr(value, '')).replace(/\s+/g, ' '), max);

export function textToHtml(text: string): string {
  return text
    .split(/\n{2,}/)
    .map((part) => part.trim())
    .filter(Boolean)
    .map((part) => `<p>${escapeHtml(part).replaceAll('\n', '<br>')}</p>`)
    .join('');
}
