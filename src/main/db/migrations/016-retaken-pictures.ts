import type { Migration } from './migration';

export const retakenPictures: Migration = {
  version: 16,
  name: 'from which screenshot another one was retaken',
  up: 'ALTER TABLE hidden ADD COLUMN retaken TEXT;',
};
