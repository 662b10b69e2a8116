import type { Migration } from './migration';

/**
 * A version was saved just before screenshots were refreshed. When the next state of a step begins with a picture that was
 * new then, it was retaken: one that only replaces another keeps that as the original. What the step hid by then has been
 * looked for.
 */
export const earlierRetaken: Migration = {
  version: 18,
  name: 'which screenshots were retaken before this was kept',
  up: `
    WITH refreshed AS (
      SELECT DISTINCT guide_id FROM guide_versions WHERE label = 'Before refreshing screenshots'
    ),
    saved AS (
      SELECT created_at, label, iif(step.type = 'object', step.value, '{}') AS step
      FROM refreshed JOIN guide_versions USING (guide_id),
        json_each(iif(json_valid(data), data, '{}'), '$.steps') AS step
    ),
    states AS MATERIALIZED (
      SELECT step ->> '$.id' AS id, step ->> '$.imagePath' AS picture, created_at AS time,
        coalesce(step ->> '$.originalImagePath', step ->> '$.imagePath') AS original,
        iif(label = 'Before refreshing screenshots', coalesce(step -> '$.annotations', '[]'), NULL) AS marks
      FROM saved
      UNION ALL
      SELECT id, image_path, 'now', coalesce(original_image_path, image_path), NULL
      FROM refreshed JOIN steps USING (guide_id)
    ),
    followed AS (
      SELECT *, lead(original) OVER (PARTITION BY id ORDER BY time) AS next FROM states
    ),
    retakes AS MATERIALIZED (
      SELECT * FROM followed WHERE marks IS NOT NULL AND picture IS NOT NULL AND NOT EXISTS (
        SELECT 1 FROM states WHERE id = followed.id AND time <= followed.time AND next IN (picture, original)
      )
    )
    UPDATE hidden SET retaken = json_object('picture', retakes.picture, 'known', (
      SELECT json_group_array(json_set(mark.value, '$.on', states.picture))
      FROM states, json_each(states.marks) AS mark
      WHERE states.id = retakes.id AND states.time <= retakes.time
        AND iif(mark.type = 'object', mark.value ->> '$.kind', NULL) = 'blur'
    ))
    FROM retakes WHERE hidden.picture = next AND retaken IS NULL AND turned IS NULL;
  `,
};
