import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { app } from '@platform';
import type { ServedApi } from '@shared/api';
import { PlainError } from '../errors';
import { run } from '../run';
import { saveErrorReport, submitErrorReport, supportDiagnostics } from '../support';
import { openOwn } from '../system';

/** `onPageReady` is told when the main window's page has taken up its work. */
export function appOperations(dataDir: string, onPageReady: () => void): ServedApi['app'] {
  return {
    sendReport: submitErrorReport,
    diagnostics: supportDiagnostics,
    saveReport: saveErrorReport,
    version: () => app.getVersion(),

    openDataFolder: () => openOwn(dataDir),

    takeOpenFiles() {
      // The page asks for them once it listens to the core, and each time it is told of new ones.
      onPageReady();
      return run.openFiles.splice(0);
    },

    openNotices,
  };
}

async function openNotices(): Promise<void> {
  const folder = app.isPackaged ? app.getPath('resources') : join(app.getPath('app'), 'build');
  const file = join(folder, 'THIRD_PARTY_NOTICES.txt');
  if (!existsSync(file)) throw new PlainError('The notices file is missing. “npm run notices” makes it.');
  return openOwn(file);
}
