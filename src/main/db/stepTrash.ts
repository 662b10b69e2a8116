import { type Db, placeholders, transaction } from './database';
import type { StepTable } from './stepTable';

/** A picture file that no step and no version of its guide names any more. */
export interface UnusedFile {
  guideId: string;
  file: string;
}

/** Steps that are in the trash already keep their trash time. */
export function trashSteps(steps: StepTable, ids: readonly string[]): void {
  transaction(steps.db, () => {
    const found = steps.withDescendants(ids);
    const now = steps.clock();
    steps.db
      .prepare(
        `UPDATE steps SET deleted_at = ?, updated_at = ? WHERE deleted_at IS NULL AND id IN (${placeholders(found.length)})`,
      )
      .run(now, now, ...found);
    steps.touchGuides(steps.guideIdsOf(found));
  });
}

export function restoreSteps(steps: StepTable, ids: readonly string[]): void {
  transaction(steps.db, () => {
    const found = steps.withDescendants(ids);
    const among = `id IN (${placeholders(found.length)})`;
    steps.db
      .prepare(`UPDATE steps SET deleted_at = NULL, updated_at = ? WHERE ${among}`)
      .run(steps.clock(), ...found);
    steps.db
      .prepare(
        `UPDATE steps SET parent_id = NULL
         WHERE ${among} AND (SELECT deleted_at FROM steps AS parent WHERE id = steps.parent_id) IS NOT NULL`,
      )
      .run(...found);
    steps.touchGuides(steps.guideIdsOf(found));
  });
}

export function purgeSteps(steps: StepTable, ids: readonly string[]): UnusedFile[] {
  return transaction(steps.db, () => {
    const found = steps.withDescendants(ids);
    const purged = steps.db
      .prepare(
        `DELETE FROM steps WHERE deleted_at IS NOT NULL AND id IN (${placeholders(found.length)})
         RETURNING guide_id AS guideId, image_path AS image, original_image_path AS original`,
      )
      .all(...found) as (NamedFiles & { guideId: string })[];
    // What was hidden on the pictures is still known, as other computers may have them in versions.
    return [...new Set(purged.map((row) => row.guideId))].flatMap((guideId) => {
      const rows = purged.filter((row) => row.guideId === guideId);
      const files = rows.flatMap((row) => [row.image, row.original]).filter((file) => file !== null);
      return unusedFiles(steps.db, guideId, new Set(files)).map((file) => ({ guideId, file }));
    });
  });
}

/**
 * Notes which picture files steps give up from now on: undo can bring them back. Table and trigger are
 * temporary, and so is the undo history.
 */
export function watchPictures(db: Db): void {
  db.exec(`
    CREATE TEMP TABLE IF NOT EXISTS former_pictures (step_id TEXT, image TEXT, original TEXT);
    CREATE TEMP TRIGGER IF NOT EXISTS step_picture_changed
      AFTER UPDATE OF image_path, original_image_path ON steps BEGIN
        INSERT INTO former_pictures VALUES (OLD.id, OLD.image_path, OLD.original_image_path);
      END;
  `);
}

interface NamedFiles {
  image: string | null;
  original: string | null;
}

/** Versions and placed pictures name their files somewhere in stored JSON. */
function unusedFiles(db: Db, guideId: string, files: Set<string>): string[] {
  const rows = db
    .prepare(
      `SELECT image_path AS image, original_image_path AS original, annotations AS json FROM steps WHERE guide_id = @guideId
       UNION ALL
       SELECT image, original, '' FROM former_pictures WHERE step_id IN (SELECT id FROM steps WHERE guide_id = @guideId)
       UNION ALL
       SELECT NULL, NULL, data FROM guide_versions WHERE guide_id = @guideId`,
    )
    .iterate({ guideId }) as Iterable<NamedFiles & { json: string }>;
  const unused = new Map([...files].map((file) => [file, JSON.stringify(file)]));
  for (const { image, original, json } of rows) {
    for (const [file, quoted] of unused) {
      if (file === image || file === original || json.includes(quoted)) unused.delete(file);
    }
  }
  return [...unused.keys()];
}
