import { mkdir } from 'node:fs/promises';
import { dialog, type FileFilter } from '@platform';
import { DOCUMENT_EXTENSIONS, VIDEO_EXTENSIONS } from '@shared/docimport/documentFiles';
import { BACKUP_FILE_EXT } from '@shared/transfer/backups';
import { run } from '../run';
import { restart, reveal } from '../system';

/** How the guide files and backups reach the person: dialogs, the file manager, a restart. */
export interface TransferIo {
  chooseImportFiles(): Promise<string[] | null>;
  chooseDocument(): Promise<string | null>;
  chooseFolder(title: string): Promise<string | null>;
  chooseBackupFile(): Promise<string | null>;
  reveal(path: string): Promise<void>;
  restart(): void;
}

export const transferIo: TransferIo = {
  chooseImportFiles: () =>
    pick('Import guides', [{ name: 'Guides (Dovra, Folge)', extensions: ['dovra', 'flgg'] }], true),

  chooseDocument: () =>
    pickOne('Turn a document into a guide', [
      { name: 'Documents and recordings', extensions: DOCUMENT_EXTENSIONS },
      { name: 'Word', extensions: ['docx'] },
      { name: 'PDF', extensions: ['pdf'] },
      { name: 'Screen recordings', extensions: VIDEO_EXTENSIONS },
    ]),

  async chooseFolder(title) {
    const fixedFolder = process.env.VANTORELLE_EXPORT_DIR;
    if (fixedFolder) {
      await mkdir(fixedFolder, { recursive: true });
      return fixedFolder;
    }
    const folders = await dialog.showOpenDialog(run.mainWindow, { title, directory: true });
    return folders?.[0] ?? null;
  },

  chooseBackupFile: () =>
    pickOne('Open a backup', [{ name: 'Dovra backups', extensions: [BACKUP_FILE_EXT] }]),

  reveal,
  restart,
};

/** What the person picks here may be read from then on. */
async function pick(title: string, filters: FileFilter[], multiple = false): Promise<string[] | null> {
  const files = await dialog.showOpenDialog(run.mainWindow, { title, filters, multiple });
  for (const file of files ?? []) run.pickedFiles.allow(file);
  return files;
}

async function pickOne(title: string, filters: FileFilter[]): Promise<string | null> {
  const files = await pick(title, filters);
  return files?.[0] ?? null;
}
