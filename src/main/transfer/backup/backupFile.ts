import { rmSync, statSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { objectOrNull } from '@shared/json';
import type { BackupFileMeta } from '@shared/transfer/backups';
import { checkLibraryFile } from '../../db/check';
import { DB_FILE, openDatabase } from '../../db/database';
import { migrate } from '../../db/migrations';
import { PlainError } from '../../errors';
import { type OwedScans, owedScans, PENDING_SCANS } from '../../scan/pendingScans';
import { noteUnfinished } from '../../workFiles';
import { Archive, MAX_ENTRY, MAX_TOTAL } from '../zip/archive';
import { writeArchive } from '../zip/writeArchive';
import { copyLibrary, PICTURES } from './libraryCopy';

const BACKUP_FORMAT = 'dovra-backup';
const MANIFEST = 'manifest.json';
const PICTURE = new RegExp(`^${PICTURES}/[\\w-]{1,100}/(?!\\.+$)[\\w.-]{1,120}$`);

/** Far more than the pictures of a hundred thousand steps. */
const MAX_FILES = 1_000_000;
/** No library packs nearly as well as a file that is made to fill the disk. */
const MAX_PACKING = 100;

interface BackupManifest extends BackupFileMeta {
  format: typeof BACKUP_FORMAT;
  version: 1;
  schema: number;
  app: string;
}

/** The most bytes that an entry of a backup may unpack to; null leaves it out. */
function entryLimit(name: string): number | null {
  if (name === MANIFEST) return 2 ** 20;
  if (name === DB_FILE) return Infinity;
  return name === PENDING_SCANS || PICTURE.test(name) ? MAX_ENTRY : null;
}

/** Libraries grow with the years: unlike guides from others, a backup is never too large. */
export async function openBackup(path: string): Promise<Archive> {
  const most = Math.max(MAX_TOTAL, MAX_PACKING * statSync(path).size);
  const archive = await Archive.open(path, entryLimit, { entries: MAX_FILES, entry: most, total: most });
  const manifest = objectOrNull(await archive.json(MANIFEST));
  if (manifest?.format !== BACKUP_FORMAT || !archive.has(DB_FILE))
    throw new PlainError('This isn’t a Dovra backup');
  return archive;
}

/** The pictures that were not scanned yet when the backup was made. */
export async function scansOwedIn(backup: string): Promise<OwedScans> {
  return owedScans(await (await openBackup(backup)).json(PENDING_SCANS));
}

/** Unpacks the library file, which must be sound, and brings it up to date. */
export async function writeLibraryFile(backup: Archive, path: string): Promise<void> {
  await backup.unpack(DB_FILE, path);
  const problem = checkLibraryFile(path, { requireTables: ['guides', 'steps', 'folders'] });
  for (const suffix of ['-wal', '-shm']) rmSync(path + suffix, { force: true });
  if (problem) throw new PlainError(problem.message);
  const db = openDatabase(path);
  try {
    migrate(db);
  } catch (error) {
    throw new PlainError(`The library in it couldn’t be brought up to date (${(error as Error).message}).`);
  } finally {
    db.close();
  }
}

export async function unpackLibrary(backup: string, path: string): Promise<void> {
  await writeLibraryFile(await openBackup(backup), path);
}

export interface BackupSource {
  dataDir: string;
  userData: string;
  version: string;
}

/** Writes the library as it is now, whatever changes while the file grows. */
export async function writeBackup(
  path: string,
  { dataDir, userData, version }: BackupSource,
  { createdAt, auto }: Pick<BackupFileMeta, 'createdAt' | 'auto'>,
): Promise<BackupFileMeta> {
  const copy = join(userData, 'backup-in-progress');
  const finished = noteUnfinished(copy);
  try {
    const { files, schema, guides, steps } = copyLibrary(dataDir, copy);
    const meta: BackupFileMeta = { createdAt, auto, guides, steps };
    const manifest: BackupManifest = {
      format: BACKUP_FORMAT,
      version: 1,
      schema,
      app: `Dovra ${version}`,
      ...meta,
    };
    const sources = files.map((name) => [name, join(copy, name)] as const);
    assertReadable(sources);
    const entries = [...sources, [MANIFEST, Buffer.from(JSON.stringify(manifest, null, 2))]] as const;
    // Only for its owner: it has the pictures without their blurs.
    await writeArchive(path, entries, 0o600);
    return meta;
  } finally {
    // What cannot be removed now is in no one's way, and goes at the next start or with the next backup.
    await rm(copy, { recursive: true, force: true }).then(finished, () => {});
  }
}

/** A backup that could never be read again must not pass for one. */
function assertReadable(sources: (readonly [name: string, path: string])[]): void {
  const refuse = (reason: string) => {
    throw new PlainError(`Your library can’t be backed up: ${reason}.`);
  };
  if (sources.length >= MAX_FILES) refuse(`it has more than ${MAX_FILES.toLocaleString('en')} pictures`);
  for (const [name, path] of sources) {
    const limit = entryLimit(name) ?? Infinity;
    if (statSync(path).size > limit) refuse(`“${name}” is larger than ${limit / 2 ** 20} MB`);
  }
}
