import type { Migration } from './migration';

export const turnedPictures: Migration = {
  version: 12,
  name: 'from which picture another one was turned',
  up: 'ALTER TABLE hidden ADD COLUMN turned TEXT;',
};
