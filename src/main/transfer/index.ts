import type { ServedApi } from '@shared/api';
import type { AppSettings } from '@shared/settings';
import type { ChosenFiles } from '../allowLists';
import type { Db } from '../db/database';
import type { VersionRepo } from '../db/versions';
import type { GuideFiles } from '../library/files';
import type { ScanService } from '../scan';
import type { SettingsStore } from '../settings';
import { backupOperations } from './backup/backupOperations';
import type { BackupService } from './backup/backupService';
import type { TransferIo } from './transferIo';
import { transferOperations } from './transferOperations';

export interface TransferUses {
  db: Db;
  files: GuideFiles;
  settings: SettingsStore;
  versions: VersionRepo;
  backups: BackupService;
  /** The folder in which Folge, another program for guides, keeps its library. */
  folgeFolder: string;
  version: string;
  /** The only files that are read. */
  pickedFiles: ChosenFiles;
  scan: Pick<ScanService, 'takeOver' | 'scanned'>;
  /** Tells pages that guides came in. */
  changed: () => void;
  /** Lets sync compare guides that came back from a backup with their cloud copies. */
  restored: () => void;
  settingsChanged: (next: AppSettings) => void;
  io: TransferIo;
}

export type TransferApi = Pick<ServedApi, 'transfer' | 'backups'>;

/** Guides as files and in backups, in and out of this library. */
export function createTransferApi(uses: TransferUses): TransferApi {
  return { transfer: transferOperations(uses), backups: backupOperations(uses) };
}
