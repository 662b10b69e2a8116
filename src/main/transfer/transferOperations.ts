import type { ServedApi } from '@shared/api';
import type { ImportPreview, ImportResult } from '@shared/transfer';
import { messageFor } from '../errors';
import { safeFileName, uniquePath } from '../export/names';
import type { ScanService } from '../scan';
import type { TransferUses } from '.';
import { readFolgeFile } from './folge/folgeFile';
import { hasFolgeLibrary, readFolgeLibrary } from './folge/folgeLibrary';
import { forOthers } from './forOthers';
import { GUIDE_FILE_EXT, readGuideFile, writeGuideFile } from './guideFile';
import { type LoadedPackage, packageFromDb } from './guidePackage';
import { Importer } from './importer';
import { readDocument } from './readDocument';
import type { TransferIo } from './transferIo';

interface TransferOperationsUses
  extends Pick<
    TransferUses,
    'db' | 'files' | 'versions' | 'folgeFolder' | 'version' | 'pickedFiles' | 'changed'
  > {
  scan: Pick<ScanService, 'scanned'>;
  io: Pick<TransferIo, 'chooseImportFiles' | 'chooseDocument' | 'chooseFolder'>;
}

/** Guides as files, in and out. Only files that the person handed over are read. */
export function transferOperations(uses: TransferOperationsUses): ServedApi['transfer'] {
  const { db, files, versions, folgeFolder, version, pickedFiles, changed, scan, io } = uses;
  const importer = new Importer(db, files, versions);

  /** Reads one file after the other, and notes those that cannot be read. */
  async function* load(paths: string[], errors: ImportPreview['errors']): AsyncGenerator<LoadedPackage> {
    for (const file of new Set(paths)) {
      let loaded: LoadedPackage;
      try {
        pickedFiles.assert(file);
        loaded = await (/\.flgg$/i.test(file) ? readFolgeFile(file) : readGuideFile(file));
      } catch (error) {
        errors.push({ file, message: messageFor(error) });
        continue;
      }
      yield loaded;
    }
  }

  function announced(result: ImportResult): ImportResult {
    if (result.imported.length > 0) changed();
    return result;
  }

  async function share(guideId: string, folder: string): Promise<string> {
    await scan.scanned(guideId);
    const shared = await forOthers(packageFromDb(db, guideId), files);
    try {
      const { pkg, pictures } = shared;
      const path = uniquePath(folder, safeFileName(pkg.guide.title), `.${GUIDE_FILE_EXT}`);
      await writeGuideFile(path, pkg, pictures, version);
      return path;
    } finally {
      await shared.end();
    }
  }

  return {
    chooseFiles: () => io.chooseImportFiles(),

    async inspect(paths) {
      const errors: ImportPreview['errors'] = [];
      return { candidates: await importer.candidates(load(paths, errors)), errors };
    },

    async import(paths, options) {
      const errors: ImportPreview['errors'] = [];
      const sets: string[] = [];
      // Guides that use reusable steps find their sets when these come first.
      if (paths.length > 1)
        for await (const { file, pkg } of load(paths, [])) if (pkg.guide.settings.reusable) sets.push(file);
      const result = await importer.import(load([...sets, ...paths], errors), options);
      const unread = errors.map(({ file, message }) => ({ title: file, message }));
      return announced({ ...result, errors: [...unread, ...result.errors] });
    },

    async findFolge() {
      if (!hasFolgeLibrary(folgeFolder)) return null;
      const packages = readFolgeLibrary(folgeFolder, () => false);
      return { path: folgeFolder, candidates: await importer.candidates(packages) };
    },

    async importFolge(options) {
      const chosen = (key: string) => options.keys?.includes(key) ?? true;
      return announced(await importer.import(readFolgeLibrary(folgeFolder, chosen), options));
    },

    async share(guideIds) {
      const subject = guideIds.length === 1 ? 'guide file' : `${guideIds.length} guide files`;
      const folder = await io.chooseFolder(`Save ${subject} — choose a folder`);
      if (folder === null) return null;
      const paths: string[] = [];
      for (const id of guideIds) paths.push(await share(id, folder));
      return paths;
    },

    chooseDocument: () => io.chooseDocument(),

    async readDocument(path) {
      pickedFiles.assert(path);
      return readDocument(path);
    },
  };
}
