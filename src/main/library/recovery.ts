import { accessSync, constants, existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { lostPicturesText } from '@shared/transfer/lostPictures';
import { checkLibraryFile, type LibraryProblem, openForeign } from '../db/check';
import { DB_FILE, type Db, openDatabase } from '../db/database';
import { moveDatabase } from '../db/moveDatabase';
import { backupsIn } from '../transfer/backup/backupFolder';
import { BACKUP_STATE, readBackupState } from '../transfer/backup/backupState';
import { applyPendingRestore, BEFORE_RESTORE, requestRestore } from '../transfer/backup/fullRestore';

/** Told to the person once the main window is ready. */
export interface StartupNotice {
  title: string;
  message: string;
  detail: string;
}

export type RecoveryAnswer = 'restore' | 'fresh' | 'quit';

interface OpenLibraryOptions {
  userData: string;
  dataDir: string;
  /** Empty entries are skipped. */
  backupFolders: string[];
  /** For a newer library only quitting is offered, whatever the answer. */
  ask: (problem: LibraryProblem, backup: string | null) => RecoveryAnswer | Promise<RecoveryAnswer>;
  /** Brings the schema up to date. */
  upgrade: (db: Db) => void;
}

export interface OpenedLibrary {
  /** None: the application quits. */
  db: Db | null;
  startupNotice: StartupNotice | null;
}

/** Whatever happens, the file that could not be opened is kept. */
export async function openLibrary(options: OpenLibraryOptions): Promise<OpenedLibrary> {
  const { dataDir, userData, ask, upgrade } = options;
  const file = join(dataDir, DB_FILE);

  let problem = checkLibraryFile(file);
  if (problem?.kind === 'newer') {
    await ask(problem, null);
    return { db: null, startupNotice: null };
  }
  if (!problem) {
    try {
      return { db: openUpgraded(file, upgrade), startupNotice: null };
    } catch (error) {
      passOutsideCause(error, file);
      const message = `The library couldn’t be brought up to date (${messageOf(error)}).`;
      problem = { kind: 'damaged', message };
    }
  }

  assertUsable(dataDir, file);
  const { files } = readBackupState(join(userData, BACKUP_STATE));
  const backup = newestBackup(options.backupFolders, files);
  const answer = await ask(problem, backup);
  if (answer === 'quit') return { db: null, startupNotice: null };

  let failure: string | null = null;
  if (answer === 'restore' && backup) {
    requestRestore(userData, backup);
    const restored = await applyPendingRestore(userData, dataDir);
    failure = restored.failure;
    if (failure === null) {
      const startupNotice = restoredNotice(backup, restored.lostPictures);
      return { db: openUpgraded(file, upgrade), startupNotice };
    }
  }
  const kept = existsSync(file) ? setAside(dataDir, file) : null;
  return { db: openUpgraded(file, upgrade), startupNotice: freshNotice(failure, kept) };
}

/** More than SQLite needs to open a library, and than a new one takes. */
const ROOM = Buffer.alloc(2 ** 20);

/**
 * On a full disk, without the rights or while another program has it locked, SQLite opens no sound library either.
 * Such a one must not be replaced by an older or an empty one.
 */
function assertUsable(dataDir: string, file: string): void {
  mkdirSync(dataDir, { recursive: true });
  if (existsSync(file)) {
    accessSync(file, constants.R_OK | constants.W_OK);
    assertUnlocked(file);
  }
  const trial = join(dataDir, 'room.tmp');
  try {
    writeFileSync(trial, ROOM);
  } finally {
    rmSync(trial, { force: true });
  }
}

function assertUnlocked(file: string): void {
  try {
    const db = openForeign(file);
    try {
      db.pragma('schema_version');
    } finally {
      db.close();
    }
  } catch (error) {
    passOutsideCause(error, file);
  }
}

/** Throws on failures that say nothing of the library: another program has it locked, or the disk is full. */
function passOutsideCause(error: unknown, file: string): void {
  if (/^(SQLITE_(BUSY|LOCKED|FULL)|ENOSPC)/.test(String((error as { code?: unknown }).code)))
    throw Object.assign(error as Error, { path: file });
}

function openUpgraded(file: string, upgrade: (db: Db) => void): Db {
  const db = openDatabase(file);
  try {
    upgrade(db);
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/**
 * The latest backup file directly in one of the folders. This computer's own ones, by their paths, come first: others
 * may back up to the same folder.
 */
export function newestBackup(folders: string[], own: object = {}): string | null {
  const backups = folders.flatMap(backupsIn).sort((a, b) => b.time - a.time);
  const newest = backups.find(({ path }) => path in own) ?? backups[0];
  return newest?.path ?? null;
}

/** Moves the library file into a folder of its own, which it answers. */
function setAside(dataDir: string, file: string): string {
  const stamp = new Date().toISOString().slice(0, 19).replace(/[T:]/g, '-');
  const dir = freePath(join(dataDir, `damaged-library-${stamp}`));
  mkdirSync(dir, { recursive: true });
  moveDatabase(file, join(dir, DB_FILE));
  return dir;
}

/** Two libraries set aside in the same second must not overwrite each other. */
function freePath(path: string): string {
  let free = path;
  for (let count = 2; existsSync(free); count++) free = `${path}-${count}`;
  return free;
}

function restoredNotice(backup: string, lostPictures: string[]): StartupNotice {
  const detail = [
    `Backup: ${backup}`,
    `Work done after that backup was made isn't in it. The damaged data was kept in the folder “${BEFORE_RESTORE}” next to your library.`,
  ];
  if (lostPictures.length > 0) detail.push(lostPicturesText(lostPictures));
  return {
    title: 'Library restored',
    message: 'Your library file was damaged, so it was restored from your newest backup.',
    detail: detail.join('\n\n'),
  };
}

function freshNotice(restoreFailure: string | null, kept: string | null): StartupNotice {
  const detail = [
    'Your screenshots are still in the data folder. To bring guides back, use Settings → Backups → Restore from a backup, or contact support with the damaged file.',
  ];
  if (kept) detail.unshift(`The damaged file was kept in ${kept}.`);
  if (restoreFailure) detail.unshift(`Restoring your newest backup didn't work: ${restoreFailure}`);
  return {
    title: 'Started a new library',
    message: 'Your library file was damaged, so Dovra started with an empty one.',
    detail: detail.join('\n\n'),
  };
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
