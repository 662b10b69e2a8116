import type { Migration } from './migration';

/** The next search indexes them again, by the characters of words that no blanks part. */
const dueTexts = (kind: string, table: string, columns: string) => `
    UPDATE search_meta SET updated_at = ''
      WHERE kind = '${kind}' AND row IN (SELECT rowid FROM ${table} WHERE ${columns} GLOB '*[\u3040-\u9fff]*');`;

export const searchParts: Migration = {
  version: 10,
  name: 'search inside Chinese and Japanese texts',
  up:
    dueTexts('guide', 'search_guides', 'title || body') +
    dueTexts('step', 'search_steps', 'title || body || screen'),
};
