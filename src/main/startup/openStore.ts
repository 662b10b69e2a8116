import { chmodSync } from 'node:fs';
import { join } from 'node:path';
import { lostPicturesText } from '@shared/transfer/lostPictures';
import { renameLegacyDatabase } from '../db/legacyName';
import { migrate } from '../db/migrations';
import { snapshotDatabase } from '../db/snapshots';
import { type OpenedLibrary, openLibrary, type StartupNotice } from '../library/recovery';
import { SettingsStore } from '../settings';
import { applyPendingRestore, finishInterruptedRestore } from '../transfer/backup/fullRestore';
import { askAboutLibrary } from './libraryQuestion';

interface Store extends OpenedLibrary {
  settings: SettingsStore;
  /** Why the restore that was scheduled before the last quit did not work. */
  restoreError: string | null;
}

/** Reads the settings and opens the library, after bringing its files into their present place. */
export async function openStore(userData: string, dataDir: string): Promise<Store> {
  finishInterruptedRestore(userData, dataDir);
  renameLegacyDatabase(dataDir);
  const restored = await applyPendingRestore(userData, dataDir);
  const settings = new SettingsStore(join(userData, 'settings.json'));
  const library = await openLibrary({
    userData,
    dataDir,
    backupFolders: [join(userData, 'Backups'), settings.get().backup.folder],
    ask: askAboutLibrary,
    upgrade: (db) => {
      migrate(db, { beforeUpgrade: (from) => snapshotDatabase(db, join(dataDir, 'snapshots'), from) });
    },
  });
  if (library.db) keepPrivate(dataDir);
  const startupNotice = library.startupNotice ?? lostPicturesNotice(restored.lostPictures);
  return { ...library, startupNotice, settings, restoreError: restored.failure };
}

function lostPicturesNotice(places: string[]): StartupNotice | null {
  if (places.length === 0) return null;
  return {
    title: 'Library restored',
    message: 'Your library was restored without some pictures',
    detail: lostPicturesText(places),
  };
}

/** The user-data folder may have been there before, open to everybody. */
function keepPrivate(folder: string): void {
  try {
    chmodSync(folder, 0o700);
  } catch (error) {
    // Not every file system has owners.
    console.error('[startup] The data folder could not be made private', error);
  }
}
