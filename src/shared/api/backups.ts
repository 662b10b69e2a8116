import type { ImportOptions, ImportPreview, ImportResult } from '../transfer';
import type { BackupFileInfo, LocalBackupStatus } from '../transfer/backups';
import { operations } from './operations';

/** Choosers answer null when the person cancelled. */
export interface BackupsApi {
  status(): Promise<LocalBackupStatus>;
  create(): Promise<BackupFileInfo>;
  /** The chosen folder is kept in the settings. */
  chooseFolder(): Promise<string | null>;
  chooseFile(): Promise<string | null>;
  inspect(path: string): Promise<ImportPreview>;
  /** Brings single guides back. */
  restoreGuides(path: string, options: ImportOptions): Promise<ImportResult>;
  /** Replaces the whole library; the application restarts for it. */
  restoreLibrary(path: string): Promise<void>;
  reveal(path: string): Promise<void>;
}

export const backupsMethods = operations<BackupsApi>()(
  'status',
  'create',
  'chooseFolder',
  'chooseFile',
  'inspect',
  'restoreGuides',
  'restoreLibrary',
  'reveal',
);
