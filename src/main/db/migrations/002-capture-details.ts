import type { Migration } from './migration';

export const captureDetails: Migration = {
  version: 2,
  name: 'step capture metadata and OCR text',
  up: `
    ALTER TABLE steps ADD COLUMN capture_meta TEXT;
    ALTER TABLE steps ADD COLUMN ocr_text TEXT;
  `,
};
