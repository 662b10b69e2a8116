export const BACKUP_FILE_EXT = 'dovra-backup';

export interface BackupPreferences {
  auto: boolean;
  /** Empty is the standard folder. */
  folder: string;
  intervalHours: number;
  /** How many automatic backups stay. */
  keep: number;
  /** Upload every new backup. */
  cloud: boolean;
  /** Keep synced guides in step by themselves. */
  cloudSync: boolean;
}

export const defaultBackupPreferences: BackupPreferences = {
  auto: true,
  folder: '',
  intervalHours: 24,
  keep: 10,
  cloud: false,
  cloudSync: true,
};

export interface BackupFileMeta {
  createdAt: string;
  auto: boolean;
  /** -1 when unknown. */
  guides: number;
  steps: number;
}

export interface BackupFileInfo extends BackupFileMeta {
  path: string;
  name: string;
  size: number;
}

export interface LocalBackupStatus {
  folder: string;
  lastRunAt: string | null;
  lastError: string | null;
  /** Null while automatic backups are off. */
  nextRunAt: string | null;
  running: boolean;
  /** Newest first. */
  backups: BackupFileInfo[];
}
