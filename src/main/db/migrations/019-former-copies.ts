import type { Migration } from './migration';

export const formerCopies: Migration = {
  version: 19,
  name: 'which steps are or were linked copies',
  up: `
    ALTER TABLE hidden ADD COLUMN copy_of TEXT;
    ALTER TABLE hidden ADD COLUMN in_set TEXT;
    INSERT INTO hidden (step_id, picture, guide_id, copy_of)
      SELECT id, settings ->> '$.sharedFrom.guideId', guide_id, settings ->> '$.sharedFrom.original.id' FROM steps
      WHERE iif(json_valid(settings), settings ->> '$.sharedFrom.guideId', NULL) IS NOT NULL
      ON CONFLICT DO UPDATE SET copy_of = excluded.copy_of;
  `,
};
