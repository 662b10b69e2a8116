import type { Migration } from './migration';

/** The service keeps only the newest revisions, and an older one tells what was edited here and elsewhere since. */
export const commonRevisions: Migration = {
  version: 15,
  name: 'what synced guides last had in common with the cloud',
  up: `
    CREATE TABLE common_revisions (
      guide_id TEXT PRIMARY KEY REFERENCES guides(id) ON DELETE CASCADE,
      cloud_id TEXT NOT NULL,
      revision INTEGER NOT NULL,
      content BLOB NOT NULL
    );
  `,
};
