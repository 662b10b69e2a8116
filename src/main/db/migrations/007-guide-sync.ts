import type { Migration } from './migration';

export const guideSync: Migration = {
  version: 7,
  name: 'guides kept in sync with Dovra Cloud',
  up: `
    CREATE TABLE guide_sync (
      guide_id TEXT PRIMARY KEY REFERENCES guides(id) ON DELETE CASCADE,
      cloud_id TEXT NOT NULL UNIQUE,
      revision INTEGER NOT NULL,
      local_updated_at TEXT NOT NULL,
      synced_at TEXT NOT NULL
    );
  `,
};
