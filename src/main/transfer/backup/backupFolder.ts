import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { BACKUP_FILE_EXT } from '@shared/transfer/backups';

interface FileInFolder {
  path: string;
  name: string;
  size: number;
  /** When it was written last, in milliseconds since 1970. */
  time: number;
}

const BACKUP = new RegExp(`\\.${BACKUP_FILE_EXT}$`, 'i');
/** What the application names its backups. */
const GIVEN = new RegExp(
  `^Dovra backup \\d{4}-\\d\\d-\\d\\d \\d\\d-\\d\\d-\\d\\d(?: \\(auto\\))?\\.${BACKUP_FILE_EXT}$`,
);

/** The backups directly in a folder. One that cannot be read has none to offer. */
export function backupsIn(folder: string): FileInFolder[] {
  try {
    return readdirSync(folder)
      .filter((name) => BACKUP.test(name))
      .flatMap((name) => {
        const path = join(folder, name);
        const file = statSync(path, { throwIfNoEntry: false });
        return file?.isFile() ? [{ path, name, size: file.size, time: file.mtimeMs }] : [];
      });
  } catch {
    return [];
  }
}

/** The local time as it stands in a backup's name. */
export function stamp(at: Date): string {
  const pad = (part: number) => String(part).padStart(2, '0');
  const day = [at.getFullYear(), pad(at.getMonth() + 1), pad(at.getDate())].join('-');
  const time = [at.getHours(), at.getMinutes(), at.getSeconds()].map(pad).join('-');
  return `${day} ${time}`;
}

export function backupFileName(at: Date, auto: boolean): string {
  return `Dovra backup ${stamp(at)}${auto ? ' (auto)' : ''}.${BACKUP_FILE_EXT}`;
}

/** Whether the application named the file, and not the person. */
export function isGivenName(name: string): boolean {
  return GIVEN.test(name);
}
