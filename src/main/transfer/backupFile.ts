import { rmSync } from 'node:fs';
import { rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { BackupFileMeta } from '@shared/backups';
import { objectOrNull } from '@shared/json';
import { checkLibraryFile } from '../db/check';
import { DB_FILE, type Db } from '../db/database';
import { currentVersion } from '../db/migrations';
import { PlainError } from '../errors';
import { MAX_IMAGE_BYTES } from '../images';
import { Archive, MAX_ENTRIES, MAX_ENTRY, MAX_TOTAL } from './archive';
import { copyLibrary, PICTURES } from './libraryCopy';
import { writeArchive } from './writeArchive';

const BACKUP_FORMAT = 'dovra-backup';
const MANIFEST = 'manifest.json';
const PICTURE = new RegExp(`^${PICTURES}/[\\w-]{1,100}/(?!\\.+$)[\\w.-]{1,120}$`);

interface BackupManifest extends BackupFileMeta {
  format: typeof BACKUP_FORMAT;
  version: 1;
  schema: number;
  app: string;
}

/** The most bytes that an entry of a backup may unpack to; null leaves it out. */
export function backupEntrySize(name: string): number | null {
  if (name === MANIFEST || name === DB_FILE) return MAX_ENTRY;
  return PICTURE.test(name) ? MAX_IMAGE_BYTES : null;
}

export async function openBackup(path: string): Promise<Archive> {
  const archive = await Archive.open(path, backupEntrySize);
  const manifest = objectOrNull(await archive.json(MANIFEST));
  if (manifest?.format !== BACKUP_FORMAT || !archive.names.includes(DB_FILE))
    throw new PlainError('This isn’t a Dovra backup');
  return archive;
}

/** A picture of the backup. One that is damaged counts as missing: it must not cost the rest. */
export async function readPicture(backup: Archive, name: string): Promise<Buffer | null> {
  try {
    return await backup.read(name);
  } catch (error) {
    if (!(error instanceof PlainError)) throw error;
    console.error(`[backup] ${name} cannot be read`, error);
    return null;
  }
}

/** Unpacks the library file, which must be sound. */
export async function writeLibraryFile(backup: Archive, path: string): Promise<void> {
  await writeFile(path, (await backup.read(DB_FILE))!, { flush: true });
  const problem = checkLibraryFile(path, { requireTables: ['guides', 'steps', 'folders'] });
  for (const suffix of ['-wal', '-shm']) rmSync(path + suffix, { force: true });
  if (problem) throw new PlainError(problem.message);
}

export interface BackupSource {
  db: Db;
  dataDir: string;
  userData: string;
  version: string;
}

/** Writes the library as it is at the time of the call, whatever changes while the file grows. */
export async function writeBackup(
  path: string,
  { db, dataDir, userData, version }: BackupSource,
  { createdAt, auto }: Pick<BackupFileMeta, 'createdAt' | 'auto'>,
): Promise<BackupFileMeta> {
  const copy = join(userData, 'backup-in-progress');
  try {
    const { files, guides, steps } = copyLibrary(db, dataDir, copy);
    const meta: BackupFileMeta = { createdAt, auto, guides, steps };
    const manifest: BackupManifest = {
      format: BACKUP_FORMAT,
      version: 1,
      schema: currentVersion(db),
      app: `Dovra ${version}`,
      ...meta,
    };
    const sources = files.map((name) => [name, join(copy, name)] as const);
    await assertReadable(sources);
    await writeArchive(path, [...sources, [MANIFEST, Buffer.from(JSON.stringify(manifest, null, 2))]]);
    return meta;
  } finally {
    // What cannot be removed now is in no one's way, and goes with the next backup.
    await rm(copy, { recursive: true, force: true }).catch(() => {});
  }
}

/** A backup that could never be read again must not pass for one. */
async function assertReadable(sources: (readonly [name: string, path: string])[]): Promise<void> {
  const refuse = (reason: string) => {
    throw new PlainError(`Your library can’t be backed up: ${reason}.`);
  };
  let count = 1;
  let total = 0;
  for (const [name, path] of sources) {
    const limit = backupEntrySize(name);
    if (limit === null) continue;
    const { size } = await stat(path);
    if (size > limit) refuse(`“${name}” is larger than ${limit / 2 ** 20} MB`);
    count += 1;
    total += size;
  }
  if (count > MAX_ENTRIES) refuse(`it has more than ${MAX_ENTRIES.toLocaleString('en')} pictures`);
  if (total > MAX_TOTAL) refuse('it is larger than 4 GB');
}
