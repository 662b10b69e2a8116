import type { ServedApi } from '@shared/api';
import type { BackupFileInfo } from '@shared/transfer/backups';
import type { KeyStore } from '../ai/keys';
import type { BackupService } from '../transfer/backup/backupService';
import { unbuilt } from '../unbuilt';

/** This computer, as the online service knows it. */
interface DeviceIdentity {
  id: string;
  name: string;
}

export function loadDevice(_userData: string, name: string): DeviceIdentity {
  return { id: '', name };
}

/** The address of the online service; null while the application holds none. */
export const accountUrl = (): string | null => null;

/** Authorised requests to the online service. */
export type CloudTransport = object;

interface CloudUses {
  address: string | null;
  device: DeviceIdentity;
  secrets: KeyStore;
  workDir: string;
  open: (address: string) => Promise<void>;
  computer: string;
  backups: BackupService;
  version: string;
  autoEnabled: () => boolean;
}

export interface Cloud {
  api: ServedApi['cloud'];
  /** Offers a new backup to the automatic upload. */
  autoBackup(backup: BackupFileInfo): void;
  transport: CloudTransport;
}

export function createCloudApi(_uses: CloudUses): Cloud {
  return { api: unbuilt(), autoBackup() {}, transport: {} };
}
