import { normalizeTextBlocks } from '@shared/defaults';
import { htmlToText, richFromTyped } from '@shared/export/richtext';
import { objectOrNull, parseJson, textOr, textsIn } from '@shared/json';
import type { Row } from './rows';

/** Tells the index where a word may begin; readers do not see it. */
const PART = '\u200b';

/** Chinese and Japanese have no blanks: there each character counts as a word, and a word as a run of them. */
export const partWords = (text: string) =>
  text.replace(/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]/gu, `${PART}$&${PART}`);

export const unpartWords = (text: string) => text.replaceAll(PART, '');

/** How the records of one table get into their full-text table. */
export interface Indexed {
  kind: 'guide' | 'step';
  source: string;
  table: string;
  idColumn: string;
  /** What goes into the full-text row, by column. */
  texts: (row: Row) => Record<string, string>;
}

export const INDEXED: Indexed[] = [
  {
    kind: 'guide',
    source: 'guides',
    table: 'search_guides',
    idColumn: 'guide_id',
    texts: (row) => ({
      title: partWords(textOr(row.title, '')),
      body: partWords(lines(row.description, textsIn(parseJson(row.tags)).join(' '))),
      guide_id: textOr(row.id, ''),
    }),
  },
  {
    kind: 'step',
    source: 'steps',
    table: 'search_steps',
    idColumn: 'step_id',
    texts: (row) => ({
      title: partWords(textOr(row.title, '')),
      body: partWords(lines(row.description, blockText(row.settings))),
      screen: partWords(textOr(row.ocr_text, '')),
      step_id: textOr(row.id, ''),
      guide_id: textOr(row.guide_id, ''),
    }),
  },
];

/** The words of a step's callouts. */
function blockText(settings: unknown): string {
  return normalizeTextBlocks(objectOrNull(parseJson(settings))?.textBlocks)
    .map((callout) => `${callout.title} ${htmlToText(richFromTyped(callout.description))}`)
    .join('\n');
}

function lines(description: unknown, more: string): string {
  return [htmlToText(textOr(description, '')), more].filter((text) => text).join('\n');
}
