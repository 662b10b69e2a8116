import { mkdir } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { type AppWindow, app, clipboard, dialog, type FileFilter } from '@platform';
import type { ServedApi } from '@shared/api';
import { formatInfo } from '@shared/export/options';
import type { ChosenFolders } from '../allowLists';
import { type PrintPage, printPage } from '../pdf/printPage';
import { openDocument, reveal } from '../system';
import { writeWhole } from './files';
import { safeFileName } from './names';
import type { MayReplace } from './writeExport';

/** How exports reach the person: dialogs, the clipboard, the file manager, the printer of pages. */
export interface ExportIo
  extends Pick<
    ServedApi['export'],
    'chooseTarget' | 'chooseFolder' | 'copyImage' | 'copyRich' | 'saveImage' | 'reveal' | 'open' | 'preview'
  > {
  /** Fails unless the person chose this folder in this run. */
  assertTarget(folder: string): void;
  mayReplace: MayReplace;
  printPdf: PrintPage;
  /** Answers the saved file's path, or null when cancelled. */
  saveText(text: string, suggestedName: string, filter: FileFilter): Promise<string | null>;
}

export function createExportIo(
  window: () => AppWindow | null,
  chosen: ChosenFolders,
): Omit<ExportIo, 'preview'> {
  /** Development answers every dialog with this folder. */
  const fixedFolder = process.env.VANTORELLE_EXPORT_DIR;
  if (fixedFolder) chosen.allow(fixedFolder);
  let lastFolder = fixedFolder || app.getPath('documents');
  /** The file that the person last picked, and agreed to replace should it exist. */
  let picked = '';

  async function chooseFolder(title: string): Promise<string | null> {
    if (fixedFolder) return fixedFolder;
    const folders = await dialog.showOpenDialog(window(), {
      title,
      directory: true,
      defaultPath: lastFolder,
      buttonLabel: 'Export here',
    });
    const folder = folders?.[0];
    if (!folder) return null;
    chosen.allow(folder);
    lastFolder = folder;
    return folder;
  }

  async function chooseFile(title: string, name: string, filter: FileFilter): Promise<string | null> {
    const proposed = join(lastFolder, `${safeFileName(name)}.${filter.extensions[0]}`);
    if (fixedFolder) {
      await mkdir(fixedFolder, { recursive: true });
      return proposed;
    }
    const path = await dialog.showSaveDialog(window(), { title, defaultPath: proposed, filters: [filter] });
    if (path) lastFolder = dirname(path);
    return path;
  }

  return {
    async chooseTarget(format, suggestedName) {
      const { label, extension, folder } = formatInfo(format);
      if (folder) {
        const dir = await chooseFolder(`Export ${label} — choose a folder`);
        return dir ? { dir, name: suggestedName } : null;
      }
      const filter = { name: label, extensions: [extension] };
      const path = await chooseFile(`Export ${label}`, suggestedName, filter);
      if (!path) return null;
      picked = path;
      chosen.allow(dirname(path));
      return { dir: dirname(path), name: basename(path, extname(path)) };
    },

    chooseFolder: () => chooseFolder('Export guides — choose a folder'),
    assertTarget: (folder) => chosen.assert(folder),
    mayReplace: (path) => path === picked,
    printPdf: printPage,

    copyImage: (png) => clipboard.write({ 'image/png': png }),
    copyRich: (html, text) => clipboard.write({ ...(html && { 'text/html': html }), 'text/plain': text }),

    async saveImage(png, suggestedName) {
      const filter = { name: 'PNG image', extensions: ['png'] };
      const path = await chooseFile('Save image', withoutEnd(suggestedName, '.png'), filter);
      if (path) await writeWhole(path, png);
      return path !== null;
    },

    async saveText(text, suggestedName, filter) {
      const name = withoutEnd(suggestedName, `.${filter.extensions[0]}`);
      const path = await chooseFile(`Save ${filter.name}`, name, filter);
      if (path) await writeWhole(path, text);
      return path;
    },

    reveal,
    open: openDocument,
  };
}

function withoutEnd(name: string, end: string): string {
  return name.toLowerCase().endsWith(end) ? name.slice(0, -end.length) : name;
}
