import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { DB_FILE, type Db, openDatabase } from '../../db/database';
import { relinkFrom } from '../../db/syncLinks';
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
  const guides = db.prepare(
    `SELECT id, iif(json_valid(settings), settings ->> '$.reusable', 0) AS isSet FROM guides
     ORDER BY updated_at DESC, id`,
  );
  const all = (guides.all() as { id: string; isSet: number }[]).map(({ id, isSet }) => {
    const key = `${path}#${id}`;
    return { id, key, isFirst: isSet === 1 && chosen(key) };
  });
  // Guides that use reusable steps find their sets when these come back first.
  for (const { id, key } of all.toSorted((a, b) => Number(b.isFirst) - Number(a.isFirst))) {
    yield {
      key,
      source: 'backup',
      file: path,
      pkg: sanitizePackage(packageFromDb(db, id, chosen(key) ? '*' : OUTLINE)),
      relink: (library) => relinkFrom(db, library, id),
      image: (name) => picture(`${id}/${name}`),
    };
    // Many guides take long, and others wait for the core too.
    await setImmediate();
  }
}
