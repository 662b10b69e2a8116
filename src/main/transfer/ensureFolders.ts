import type { Db } from '../db/database';
import { FolderRepo } from '../db/folders';

/** The folder at the end of a path of titles, made where it is missing; null for an empty path. */
export function ensureFolders(db: Db, path: readonly string[]): string | null {
  const folders = new FolderRepo(db);
  const find = db
    .prepare('SELECT id FROM folders WHERE parent_id IS ? AND title = ? ORDER BY created_at, id')
    .pluck();
  return path.reduce<string | null>(
    (parentId, title) =>
      (find.get(parentId, title) as string | undefined) ?? folders.create(title, parentId).id,
    null,
  );
}
