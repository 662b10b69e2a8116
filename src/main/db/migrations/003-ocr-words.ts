import type { Migration } from './migration';

export const ocrWords: Migration = {
  version: 3,
  name: 'OCR word boxes',
  up: 'ALTER TABLE steps ADD COLUMN ocr_words TEXT;',
};
