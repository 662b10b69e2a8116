import type {
  CloudAccount,
  CloudBackupEntry,
  CloudBackupList,
  CloudBackupStatus,
  CloudPublishResult,
  CloudSite,
  CloudStatus,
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
  /** `index` is the path of the built website's first page. */
  publish(request: { site: string; index: string }): Promise<CloudPublishResult>;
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
