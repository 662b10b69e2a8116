import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { sanitizePackage } from '@shared/package/sanitizePackage';
import { DB_FILE, type Db, openDatabase } from '../db/database';
import { migrate } from '../db/migrations';
import type { Archive } from './archive';
import { openBackup, readPicture, writeLibraryFile } from './backupFile';
import { type LoadedPackage, OUTLINE, packageFromDb } from './guidePackage';
import { PICTURES } from './libraryCopy';

/** The guides in a backup, the newest change first. Those that are not chosen can only be listed. */
export async function backupGuides(
  path: string,
  chosen: (key: string) => boolean = () => true,
): Promise<LoadedPackage[]> {
  const backup = await openBackup(path);
  return withLibrary(backup, async (db) => {
    const packages: LoadedPackage[] = [];
    const ids = db.prepare('SELECT id FROM guides ORDER BY updated_at DESC, id').pluck().all() as string[];
    for (const id of ids) {
      const key = `${path}#${id}`;
      packages.push({
        key,
        source: 'backup',
        file: path,
        pkg: sanitizePackage(packageFromDb(db, id, chosen(key) ? '*' : OUTLINE)),
        image: (name) => readPicture(backup, `${PICTURES}/${id}/${name}`),
      });
      // Many guides take long, and others wait for the core too.
      await setImmediate();
    }
    return packages;
  });
}

/** Opens a copy of the backup's library, brought up to date, for as long as `read` takes. */
async function withLibrary<T>(backup: Archive, read: (db: Db) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'dovra-restore-'));
  try {
    const file = join(folder, DB_FILE);
    await writeLibraryFile(backup, file);
    const db = openDatabase(file);
    try {
      migrate(db);
      return await read(db);
    } finally {
      db.close();
    }
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
