import { readFileSync } from 'node:fs';
import { dateOrNull, type JsonObject, objectOrNull, parseJson, textOr } from '@shared/json';
import type { BackupFileMeta } from '@shared/transfer/backups';
import { replaceFile } from '../../atomic';

/** Where the state of the backups is kept, in the user-data folder. */
export const BACKUP_STATE = 'backups.json';

/** What the backup files do not tell themselves. */
export interface BackupState {
  /** The last backup, or the last automatic one that failed. */
  lastRunAt: string | null;
  /** Until the next backup succeeds. */
  lastError: string | null;
  /** By path. */
  files: Record<string, BackupFileMeta>;
}

/** A missing or damaged file is an empty state: the backups themselves are still there. */
export function readBackupState(file: string): BackupState {
  const stored = objectOrNull(parseJson(textOf(file))) ?? {};
  return {
    lastRunAt: dateOrNull(stored.lastRunAt),
    lastError: textOr(stored.lastError, null),
    files: Object.fromEntries(
      Object.entries(objectOrNull(stored.files) ?? {}).flatMap(([path, value]) => {
        const meta = metaOf(objectOrNull(value) ?? {});
        return meta ? [[path, meta]] : [];
      }),
    ),
  };
}

export function writeBackupState(file: string, state: BackupState): void {
  replaceFile(file, JSON.stringify(state, null, 2));
}

function textOf(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}

function metaOf({ createdAt, auto, guides, steps }: JsonObject): BackupFileMeta | null {
  const created = dateOrNull(createdAt);
  const count = (value: unknown) => (typeof value === 'number' ? value : -1);
  if (!created) return null;
  return { createdAt: created, auto: auto === true, guides: count(guides), steps: count(steps) };
}
