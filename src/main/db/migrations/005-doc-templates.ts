import type { Migration } from './migration';

export const docTemplates: Migration = {
  version: 5,
  name: 'document design templates',
  up: `
    CREATE TABLE doc_templates (
      id TEXT PRIMARY KEY,
      name TEXT NOT NULL,
      data TEXT NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    );
  `,
};
