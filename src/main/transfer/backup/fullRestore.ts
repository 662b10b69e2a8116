import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { objectOrNull, parseJson, textOr } from '@shared/json';
import { replaceFile } from '../../atomic';
import { checkLibraryFile, openForeign } from '../../db/check';
import { DB_FILE, openDatabase } from '../../db/database';
import { owedScans, PENDING_SCANS } from '../../scan/pendingScans';
import { markTakenBack } from '../../sync/links';
import type { Archive } from '../zip/archive';
import { openBackup, writeLibraryFile } from './backupFile';
import { PICTURES } from './libraryCopy';

const REQUEST = 'pending-restore.json';
/** Where a backup is unpacked and checked before anything else changes. */
const STAGING = 'data-restoring';
/** Where the data folder stays that the last restore replaced. */
export const BEFORE_RESTORE = 'data-before-restore';

/** Asks for this backup in the place of the library, which no one may have open while that happens. */
export function requestRestore(userData: string, backup: string): void {
  const request = { file: backup, at: new Date().toISOString() };
  replaceFile(join(userData, REQUEST), JSON.stringify(request));
}

export function cancelRestore(userData: string): void {
  rmSync(join(userData, REQUEST), { force: true });
}

/** Restores the backup that was asked for, if any. Answers why that failed; the library is then as it was. */
export async function applyPendingRestore(userData: string, dataDir: string): Promise<string | null> {
  const backup = takeRequest(userData);
  if (!backup) return null;
  try {
    await stage(backup, join(userData, STAGING));
    holdBackSync(join(userData, STAGING, DB_FILE), join(dataDir, DB_FILE));
    replaceLibrary(userData, dataDir);
    return null;
  } catch (error) {
    // Without a library in place, going on would begin an empty one.
    if (isInterrupted(userData, dataDir)) throw error;
    return `Restoring ${basename(backup)} failed: ${error instanceof Error ? error.message : error}`;
  }
}

/** A run that ended between the two moves of a restore left no data folder: the checked library takes its place. */
export function finishInterruptedRestore(userData: string, dataDir: string): void {
  if (isInterrupted(userData, dataDir)) moveStaged(userData, dataDir);
}

function isInterrupted(userData: string, dataDir: string): boolean {
  return !existsSync(dataDir) && [STAGING, BEFORE_RESTORE].every((name) => existsSync(join(userData, name)));
}

/** Whatever comes of it, a restore is tried only once. */
function takeRequest(userData: string): string {
  const file = join(userData, REQUEST);
  if (!existsSync(file)) return '';
  const request = objectOrNull(parseJson(readFileSync(file, 'utf8')));
  rmSync(file);
  return textOr(request?.file, '');
}

async function stage(backup: string, staging: string): Promise<void> {
  const archive = await openBackup(backup);
  await rm(staging, { recursive: true, force: true });
  try {
    await mkdir(join(staging, PICTURES), { recursive: true, mode: 0o700 });
    await writeLibraryFile(archive, join(staging, DB_FILE));
    await writeOtherFiles(archive, staging);
  } catch (error) {
    await rm(staging, { recursive: true, force: true });
    throw error;
  }
}

/** No window shows until all are there, so nothing waits in between. */
async function writeOtherFiles(backup: Archive, staging: string): Promise<void> {
  for (const name of backup.names) {
    const content = name.startsWith(`${PICTURES}/`) && (await backup.read(name));
    if (!content) continue;
    mkdirSync(dirname(join(staging, name)), { recursive: true });
    writeFileSync(join(staging, name), content);
  }
  // Every start reads it, so it may hold only what can be read.
  const owed = owedScans(await backup.json(PENDING_SCANS));
  if (owed.size > 0) writeFileSync(join(staging, PENDING_SCANS), JSON.stringify(Object.fromEntries(owed)));
}

/** Not in place of a damaged library: whoever lost work wants what is newer in the cloud. */
function holdBackSync(restored: string, library: string): void {
  if (!existsSync(library) || checkLibraryFile(library)) return;
  try {
    const before = openForeign(library);
    try {
      const db = openDatabase(restored);
      try {
        markTakenBack(db, before);
      } finally {
        db.close();
      }
    } finally {
      before.close();
    }
  } catch (error) {
    console.error('[restore] The synced guides could not be compared', error);
  }
}

function replaceLibrary(userData: string, dataDir: string): void {
  const before = join(userData, BEFORE_RESTORE);
  if (existsSync(dataDir)) {
    rmSync(before, { recursive: true, force: true });
    renameSync(dataDir, before);
  }
  moveStaged(userData, dataDir);
}

/** Moves the checked library into place, or else the one that was there before. */
function moveStaged(userData: string, dataDir: string): void {
  const before = join(userData, BEFORE_RESTORE);
  try {
    renameSync(join(userData, STAGING), dataDir);
  } catch (error) {
    if (existsSync(before)) renameSync(before, dataDir);
    throw error;
  }
}
