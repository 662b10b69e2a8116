import type { Migration } from './migration';

export const hidden: Migration = {
  version: 9,
  name: 'what is hidden on each picture',
  up: `
    CREATE TABLE hidden (
      step_id TEXT NOT NULL,
      picture TEXT NOT NULL,
      guide_id TEXT NOT NULL REFERENCES guides(id) ON DELETE CASCADE,
      blurs TEXT NOT NULL DEFAULT '[]',
      uncovered TEXT NOT NULL DEFAULT '[]',
      PRIMARY KEY (step_id, picture)
    );
    CREATE INDEX hidden_picture ON hidden(picture);
    CREATE INDEX hidden_guide ON hidden(guide_id);
    INSERT INTO hidden (step_id, picture, guide_id, blurs)
      SELECT id, image_path, guide_id, (
        SELECT json_group_array(json(mark.value))
        FROM json_each(iif(json_valid(annotations), annotations, '[]')) AS mark
        WHERE mark.type = 'object' AND mark.value ->> '$.kind' = 'blur'
      )
      FROM steps WHERE image_path IS NOT NULL;
  `,
};
