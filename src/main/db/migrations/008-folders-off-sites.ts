import type { Migration } from './migration';

export const foldersOffSites: Migration = {
  version: 8,
  name: 'folders kept off websites',
  up: 'ALTER TABLE folders ADD COLUMN keep_off_sites INTEGER NOT NULL DEFAULT 0;',
};
