import type { ParagraphBlock } from './document';
import { cleanText, paragraph } from './text';

/** A paragraph of a description or introduction. */
export interface Passage {
  text: string;
  html: string;
}

export const plain = (text: string): Passage => ({ text, html: paragraph(text) });

export function passage({ list, html, text }: ParagraphBlock): Passage {
  const words = plain(cleanText(text));
  return { ...words, html: list ? `<ul><li>${words.html}</li></ul>` : html || words.html };
}

export const joined = (parts: Passage[]) =>
  parts
    .map(({ html }) => html)
    .join('')
    .replaceAll('</ul><ul>', '');
