import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import type { ServedApi } from '@shared/api';
import { PlainError } from '../../errors';
import { isSamePath } from '../../samePath';
import type { TransferUses } from '..';
import { Importer } from '../importer';
import { scansOwedIn } from './backupFile';

type BackupOperationsUses = Pick<
  TransferUses,
  | 'db'
  | 'files'
  | 'versions'
  | 'settings'
  | 'backups'
  | 'pickedFiles'
  | 'scan'
  | 'changed'
  | 'restored'
  | 'settingsChanged'
  | 'io'
>;

/** Backups as pages see them. Only those that the person handed over or that lie in the backup folder are read. */
export function backupOperations(uses: BackupOperationsUses): ServedApi['backups'] {
  const { db, files, versions, settings, backups, pickedFiles, scan, changed, settingsChanged, io } = uses;
  const importer = new Importer(db, files, versions);

  function trusted(path: string): string {
    const listed = backups.find(path);
    if (listed) return listed.path;
    // The page may still show one that was deleted since.
    const known = pickedFiles.has(path) || isSamePath(dirname(path), backups.folder());
    if (known && !existsSync(path)) throw new PlainError('That backup no longer exists');
    pickedFiles.assert(path);
    return path;
  }

  return {
    status: () => backups.status(),
    create: () => backups.create(),

    async chooseFolder() {
      const folder = await io.chooseFolder('Choose a folder for backups');
      if (folder === null) return null;
      backups.assertOutsideLibrary(folder);
      settingsChanged(settings.update({ backup: { folder } }));
      return folder;
    },

    chooseFile: () => io.chooseBackupFile(),

    async inspect(path) {
      return { candidates: await importer.candidates(backups.open(trusted(path), () => false)), errors: [] };
    },

    async restoreGuides(path, options) {
      const chosen = (key: string) => options.keys?.includes(key) ?? true;
      const backup = trusted(path);
      const owed = await scansOwedIn(backup);
      const result = await importer.import(backups.open(backup, chosen), options);
      scan.takeOver(owed);
      if (result.imported.length > 0) {
        changed();
        uses.restored();
      }
      return result;
    },

    async restoreLibrary(path) {
      backups.scheduleRestore(trusted(path));
      io.restart();
    },

    reveal: io.reveal,
  };
}
