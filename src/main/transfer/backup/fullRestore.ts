import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { objectOrNull, parseJson, textOr } from '@shared/json';
import { placesOf } from '@shared/transfer/lostPictures';
import { replaceFile } from '../../atomic';
import { checkLibraryFile, openForeign } from '../../db/check';
import { DB_FILE, openDatabase } from '../../db/database';
import { markIncomplete, type SyncedBefore, stopAgain, syncedIn } from '../../db/syncLinks';
import { markRestored } from '../../db/syncState';
import { owedScans, PENDING_SCANS } from '../../scan/pendingScans';
import { stepsFromDb } from '../guidePackage';
import { type Archive, unlessDamaged } from '../zip/archive';
import { openBackup, writeLibraryFile } from './backupFile';
import { PICTURES } from './libraryCopy';

const REQUEST = 'pending-restore.json';
/** Where a backup is unpacked and checked before anything else changes. */
const STAGING = 'data-restoring';
/** Where the data folder stays that the last restore replaced. */
export const BEFORE_RESTORE = 'data-before-restore';
/** Where those of earlier restores stay. The oldest one goes. */
const REPLACED = [BEFORE_RESTORE, `${BEFORE_RESTORE}-2`, `${BEFORE_RESTORE}-3`];

/** Asks for this backup in the place of the library, which no one may have open while that happens. */
export function requestRestore(userData: string, backup: string): void {
  const request = { file: backup, at: new Date().toISOString() };
  replaceFile(join(userData, REQUEST), JSON.stringify(request));
}

export function cancelRestore(userData: string): void {
  rmSync(join(userData, REQUEST), { force: true });
}

interface RestoreOutcome {
  /** Why the restore did not work. The library is then as it was. */
  failure: string | null;
  /** Where pictures are missing that are damaged in the backup. */
  lostPictures: string[];
}

/** Restores the backup that was asked for, if any. */
export async function applyPendingRestore(userData: string, dataDir: string): Promise<RestoreOutcome> {
  const backup = takeRequest(userData);
  if (!backup) return { failure: null, lostPictures: [] };
  const staging = join(userData, STAGING);
  try {
    const damaged = await stage(backup, staging);
    const lostPictures = prepareStaged(staging, damaged, syncedBefore(dataDir));
    replaceLibrary(userData, dataDir);
    return { failure: null, lostPictures };
  } catch (error) {
    // Without a library in place, going on would begin an empty one.
    if (isInterrupted(userData, dataDir)) throw error;
    await rm(staging, { recursive: true, force: true });
    const reason = error instanceof Error ? error.message : error;
    return { failure: `Restoring ${basename(backup)} failed: ${reason}`, lostPictures: [] };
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

/** Names of pictures, by the guides that they belong to. */
type GuidePictures = Map<string, string[]>;

/** Answers which pictures are damaged in the backup, and stay out. */
async function stage(backup: string, staging: string): Promise<GuidePictures> {
  const archive = await openBackup(backup);
  await rm(staging, { recursive: true, force: true });
  await mkdir(join(staging, PICTURES), { recursive: true, mode: 0o700 });
  await writeLibraryFile(archive, join(staging, DB_FILE));
  return writeOtherFiles(archive, staging);
}

/** No window shows until all are there, so nothing waits in between. */
async function writeOtherFiles(backup: Archive, staging: string): Promise<GuidePictures> {
  const damaged: GuidePictures = new Map();
  for (const name of backup.names) {
    const [folder, guideId = '', file = ''] = name.split('/');
    if (folder !== PICTURES) continue;
    const content = await unlessDamaged(backup.read(name), () =>
      damaged.set(guideId, [...(damaged.get(guideId) ?? []), file]),
    );
    if (!content) continue;
    mkdirSync(dirname(join(staging, name)), { recursive: true });
    writeFileSync(join(staging, name), content);
  }
  // Every start reads it, so it may hold only what can be read.
  const owed = owedScans(await backup.json(PENDING_SCANS));
  if (owed.size > 0) writeFileSync(join(staging, PENDING_SCANS), JSON.stringify(Object.fromEntries(owed)));
  return damaged;
}

/** Nothing for a new computer or a damaged library: whoever lost work wants what is newer in the cloud. */
function syncedBefore(dataDir: string): SyncedBefore {
  const file = join(dataDir, DB_FILE);
  if (!existsSync(file) || checkLibraryFile(file, { requireTables: ['guide_sync'] }))
    return { isSynced: false, stopped: [] };
  const db = openForeign(file);
  try {
    return syncedIn(db);
  } finally {
    db.close();
  }
}

/** Keeps sync from undoing the restore. Answers where pictures are missing. */
function prepareStaged(staging: string, damaged: GuidePictures, before: SyncedBefore): string[] {
  const db = openDatabase(join(staging, DB_FILE));
  try {
    if (before.isSynced) markRestored(db);
    stopAgain(db, before.stopped);
    markIncomplete(db, [...damaged.keys()]);
    const titleOf = db.prepare('SELECT title FROM guides WHERE id = ?').pluck();
    return [...damaged].flatMap(([id, pictures]) => {
      const title = titleOf.get(id);
      return typeof title === 'string' ? placesOf(pictures, title, stepsFromDb(db, id)) : [];
    });
  } finally {
    db.close();
  }
}

function replaceLibrary(userData: string, dataDir: string): void {
  if (existsSync(dataDir)) {
    makeRoom(REPLACED.map((name) => join(userData, name)));
    renameSync(dataDir, join(userData, BEFORE_RESTORE));
  }
  moveStaged(userData, dataDir);
}

/** Frees the first of these folders by moving each one to the next place. */
function makeRoom([first, ...next]: string[]): void {
  if (!first || !existsSync(first)) return;
  makeRoom(next);
  if (next[0]) renameSync(first, next[0]);
  else rmSync(first, { recursive: true, force: true });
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
