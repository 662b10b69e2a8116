import type { Migration } from './migration';

export const searchTagsVersions: Migration = {
  version: 4,
  name: 'search index, guide tags, version history',
  up: `
    ALTER TABLE guides ADD COLUMN tags TEXT NOT NULL DEFAULT '[]';

    CREATE VIRTUAL TABLE search_guides USING fts5(
      title, body, guide_id UNINDEXED,
      tokenize = 'unicode61 remove_diacritics 2'
    );
    CREATE VIRTUAL TABLE search_steps USING fts5(
      title, body, screen, step_id UNINDEXED, guide_id UNINDEXED,
      tokenize = 'unicode61 remove_diacritics 2'
    );
    CREATE TABLE search_meta (
      id TEXT PRIMARY KEY,
      kind TEXT NOT NULL,
      updated_at TEXT NOT NULL
    );

    CREATE TABLE guide_versions (
      id TEXT PRIMARY KEY,
      guide_id TEXT NOT NULL REFERENCES guides(id) ON DELETE CASCADE,
      label TEXT NOT NULL DEFAULT '',
      auto INTEGER NOT NULL DEFAULT 0,
      step_count INTEGER NOT NULL DEFAULT 0,
      data TEXT NOT NULL,
      created_at TEXT NOT NULL
    );
    CREATE INDEX guide_versions_guide ON guide_versions(guide_id, created_at);
  `,
};
