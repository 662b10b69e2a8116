import type { Migration } from './migration';

export const croppedPictures: Migration = {
  version: 13,
  name: 'which pictures hide something by a crop',
  up: `
    ALTER TABLE hidden ADD COLUMN cropped INTEGER NOT NULL DEFAULT 0;
    UPDATE hidden SET cropped = 1 WHERE EXISTS (
      SELECT 1 FROM steps WHERE id = step_id AND image_path = picture AND crop IS NOT NULL
    );
  `,
};
