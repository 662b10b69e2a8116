import type { Migration } from './migration';

export const syncAccount: Migration = {
  version: 11,
  name: 'the accounts of synced guides',
  // Empty until the next list of an account.
  up: "ALTER TABLE guide_sync ADD COLUMN account TEXT NOT NULL DEFAULT '';",
};
