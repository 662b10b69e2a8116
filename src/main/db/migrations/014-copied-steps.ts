import type { Migration } from './migration';

/**
 * Has copied steps know the guide in which they were captured, and whether that hides something on other pictures, as
 * copying notes it by now. Copies share the names of their pictures, and that guide has known them first. Where sync
 * brought the copy before it, the dates of the steps tell.
 */
export const copiedSteps: Migration = {
  version: 14,
  name: 'which steps come from a guide that hides something',
  up: `
    INSERT OR IGNORE INTO hidden (step_id, picture, guide_id, cropped)
      WITH origins AS (
        SELECT picture, guide_id, min(rowid) FROM hidden GROUP BY picture HAVING count(*) > 1
        UNION
        SELECT image_path, guide_id, min(created_at) FROM steps GROUP BY image_path HAVING count(*) > 1
      ),
      copies AS (
        SELECT DISTINCT origins.guide_id AS origin, steps.guide_id AS guide, steps.id AS copy
        FROM origins JOIN hidden USING (picture) JOIN steps ON id = step_id
        WHERE steps.guide_id <> origins.guide_id AND capture_meta IS NOT NULL
      ),
      hiding AS (
        SELECT origin, guide, EXISTS (
          SELECT 1 FROM hidden WHERE guide_id = origin AND (cropped OR blurs <> '[]') AND picture NOT IN (
            SELECT image_path FROM steps WHERE guide_id = guide AND image_path IS NOT NULL AND deleted_at IS NULL
          )
        ) AS hides FROM (SELECT DISTINCT origin, guide FROM copies)
      )
      SELECT copy, origin, guide, hides FROM copies JOIN hiding USING (origin, guide);
  `,
};
