import type { Migration } from './migration';

export const searchRows: Migration = {
  version: 6,
  name: 'search index row numbers',
  up: 'ALTER TABLE search_meta ADD COLUMN row INTEGER;',
};
