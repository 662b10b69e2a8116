import type {
  CloudAccount,
  CloudBackupEntry,
  CloudBackupList,
  CloudBackupStatus,
  CloudPublishResult,
  CloudSite,
  CloudStatus,
  SiteDeployment,
} from '../cloud';
import type { BackupFileInfo } from '../transfer/backups';
import { operations } from './operations';

export interface CloudApi {
  status(): Promise<CloudStatus>;
  connect(token: string): Promise<CloudAccount>;
  /** Signs in through the browser. */
  signIn(): Promise<CloudAccount>;
  cancelSignIn(): Promise<void>;
  disconnect(): Promise<void>;
  account(): Promise<CloudAccount>;
  createSite(name: string): Promise<CloudSite>;
  /** Answers null when cancelled before the website was changed. */
  publish(request: SiteDeployment): Promise<CloudPublishResult | null>;
  backupList(): Promise<CloudBackupList>;
  backupStatus(): Promise<CloudBackupStatus>;
  backupUpload(path: string): Promise<CloudBackupEntry>;
  backupDownload(id: string): Promise<BackupFileInfo>;
  backupDelete(id: string): Promise<void>;
}

export const cloudMethods = operations<CloudApi>()(
  'status',
  'connect',
  'signIn',
  'cancelSignIn',
  'disconnect',
  'account',
  'createSite',
  'publish',
  'backupList',
  'backupStatus',
  'backupUpload',
  'backupDownload',
  'backupDelete',
);
