import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { numberOr, objectOrNull, parseJson, textOr } from '@shared/json';
import { checkLibraryFile, openForeign } from '../../db/check';
import { DB_FILE, type Db } from '../../db/database';
import { type CloudKnowledge, type CloudRevisions, cloudKnowledge } from '../../sync/links';

/** Lies beside a restored library and tells the next restore about it. */
const NOTE = 'restored.json';

interface RestoreNote {
  /** The file that the library came from, and when that was written. */
  backup: string;
  backupTime: number;
  /** What the library held then. */
  content: string;
  /** The newest revisions that came to this computer before the restore. */
  revisions: CloudRevisions;
}

export function writeRestoreNote(dataDir: string, note: Omit<RestoreNote, 'backupTime'>): void {
  writeFileSync(join(dataDir, NOTE), JSON.stringify({ ...note, backupTime: changeTime(note.backup) }));
}

const changeTime = (file: string) => statSync(file, { throwIfNoEntry: false })?.mtimeMs;

/** For when another library takes the place of the one that it tells about. */
export function removeRestoreNote(dataDir: string): void {
  rmSync(join(dataDir, NOTE), { force: true });
}

function readRestoreNote(dataDir: string): RestoreNote {
  const file = join(dataDir, NOTE);
  const { backup, backupTime, content, revisions } =
    objectOrNull(existsSync(file) && parseJson(readFileSync(file, 'utf8'))) ?? {};
  const known = Object.entries(objectOrNull(revisions) ?? {});
  return {
    backup: textOr(backup, ''),
    backupTime: numberOr(backupTime, 0),
    content: textOr(content, ''),
    revisions: Object.fromEntries(known.map(([id, revision]) => [id, numberOr(revision, 0)])),
  };
}

/** Whether the library is as it was restored, from a backup that is still there. */
export function isInItsBackup(dataDir: string): boolean {
  const { backup, backupTime, content } = readRestoreNote(dataDir);
  return changeTime(backup) === backupTime && inspect(dataDir, contentOf) === content;
}

/**
 * Of each cloud guide, the newest revision that ever came to this computer. None for a damaged library: whoever lost
 * work wants what is newer in the cloud.
 */
export function seenOfCloud(dataDir: string): CloudKnowledge {
  const now = inspect(dataDir, cloudKnowledge);
  if (!now) return { revisions: {}, stopped: [] };
  const { revisions } = readRestoreNote(dataDir);
  for (const [id, revision] of Object.entries(now.revisions))
    revisions[id] = Math.max(revision, revisions[id] ?? 0);
  return { ...now, revisions };
}

/** Null for a library that is missing or damaged. */
function inspect<T>(dataDir: string, read: (db: Db) => T): T | null {
  const file = join(dataDir, DB_FILE);
  if (!existsSync(file) || checkLibraryFile(file)) return null;
  try {
    const db = openForeign(file);
    try {
      return read(db);
    } finally {
      db.close();
    }
  } catch (error) {
    console.error('[restore] The library before could not be read', error);
    return null;
  }
}

/** All that a person can change. A change of steps moves the change time of their guide. */
const CONTENT = [
  'folders',
  'guides',
  'doc_templates',
  'export_presets',
  '(SELECT id, label FROM guide_versions WHERE auto = 0)',
];

/** A digest of what the library holds, without what the application keeps for itself, such as the search index. */
export function contentOf(db: Db): string {
  const digest = createHash('sha256');
  for (const table of CONTENT)
    for (const row of db.prepare(`SELECT * FROM ${table} ORDER BY id`).raw().iterate())
      digest.update(JSON.stringify(row));
  return digest.digest('hex');
}
