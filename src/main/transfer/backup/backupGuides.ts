import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { DB_FILE, type Db, openDatabase } from '../../db/database';
import { makeWorkFolder } from '../../workFiles';
import { type LoadedPackage, OUTLINE, packageFromDb } from '../guidePackage';
import type { Archive } from '../zip/archive';
import { openBackup } from './backupFile';
import type { BackupWork } from './backupWork';
import { PICTURES } from './libraryCopy';

/** The guides in a backup, the newest change first. Those that are not chosen can only be listed. */
export async function* backupGuides(
  path: string,
  { unpackLibrary }: BackupWork,
  chosen: (key: string) => boolean = () => true,
): AsyncGenerator<LoadedPackage> {
  const folder = await makeWorkFolder('restore');
  try {
    const file = join(folder, DB_FILE);
    await unpackLibrary(path, file);
    const db = openDatabase(file);
    try {
      yield* readGuides(db, path, chosen);
    } finally {
      db.close();
    }
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function* readGuides(
  db: Db,
  path: string,
  chosen: (key: string) => boolean,
): AsyncGenerator<LoadedPackage> {
  let backup: Promise<Archive> | undefined;
  const picture = async (name: string) => {
    backup ??= openBackup(path);
    return (await backup).read(`${PICTURES}/${name}`);
  };
  const ids = db.prepare('SELECT id FROM guides ORDER BY updated_at DESC, id').pluck().all() as string[];
  for (const id of ids) {
    const key = `${path}#${id}`;
    yield {
      key,
      source: 'backup',
      file: path,
      pkg: sanitizePackage(packageFromDb(db, id, chosen(key) ? '*' : OUTLINE)),
      image: (name) => picture(`${id}/${name}`),
    };
    // Many guides take long, and others wait for the core too.
    await setImmediate();
  }
}
