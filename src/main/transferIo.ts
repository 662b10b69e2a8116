import { dialog, type FileFilter } from '@platform';
import { run } from './run';
import { openExternal, restart, reveal } from './system';

/** How the guide files and backups reach the person: dialogs, the file manager, the browser, a restart. */
export interface TransferIo {
  chooseImportFiles(): Promise<string[] | null>;
  chooseDocument(): Promise<string | null>;
  chooseFolder(title: string): Promise<string | null>;
  chooseBackupFile(): Promise<string | null>;
  reveal(path: string): void;
  openExternal(address: string): Promise<void>;
  restart(): void;
}

const VIDEOS = ['mp4', 'webm', 'mov', 'm4v', 'mkv'];

export const transferIo: TransferIo = {
  chooseImportFiles: () =>
    pick('Import guides', [{ name: 'Guides (Dovra, Folge)', extensions: ['dovra', 'flgg'] }], true),

  chooseDocument: () =>
    pickOne('Turn a document into a guide', [
      { name: 'Documents and recordings', extensions: ['docx', 'pdf', ...VIDEOS] },
      { name: 'Word', extensions: ['docx'] },
      { name: 'PDF', extensions: ['pdf'] },
      { name: 'Screen recordings', extensions: VIDEOS },
    ]),

  async chooseFolder(title) {
    if (process.env.VANTORELLE_EXPORT_DIR) return process.env.VANTORELLE_EXPORT_DIR;
    const folders = await dialog.showOpenDialog(run.mainWindow, { title, directory: true });
    return folders?.[0] ?? null;
  },

  chooseBackupFile: () => pickOne('Open a backup', [{ name: 'Dovra backups', extensions: ['dovra-backup'] }]),

  reveal,
  openExternal,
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
