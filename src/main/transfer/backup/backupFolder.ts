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

/** Ends the names of automatic backups. */
export const AUTO = ` (auto).${BACKUP_FILE_EXT}`;

export function backupFileName(at: Date, auto: boolean): string {
  return `Dovra backup ${stamp(at)}${auto ? AUTO : `.${BACKUP_FILE_EXT}`}`;
}
