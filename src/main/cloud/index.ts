import { setTimeout as sleep } from 'node:timers/promises';
import type { ServedApi } from '@shared/api';
import type { BackupFileInfo } from '@shared/transfer/backups';
import { jobs } from '../service/cancellableJobs';
import { type AccountUses, accountOperations } from './account';
import { AutoUpload } from './autoUpload';
import { CloudBackups, type CloudBackupUses } from './cloudBackups';
import { deploySite } from './deploySite';
import type { DeviceIdentity } from './device';
import { CloudService } from './service';
import type { Pause } from './signedLinks';
import { type CloudTransport, createTransport } from './transport';

export type { CloudTransport };

export interface CloudUses extends AccountUses, CloudBackupUses {
  address: string | null;
  device: DeviceIdentity;
  /** Where websites are built for deployment. */
  workDir: string;
  /** Whether every new backup is uploaded. */
  autoEnabled: () => boolean;
  pause?: Pause;
}

export interface Cloud {
  api: ServedApi['cloud'];
  /** Offers a new backup to the automatic upload. */
  autoBackup(backup: BackupFileInfo): void;
  transport: CloudTransport;
}

export function createCloudApi(uses: CloudUses): Cloud {
  const service = new CloudService(uses.address, uses.device);
  const transport = createTransport(service, uses.secrets, uses.pause ?? sleep);
  const backups = new CloudBackups(transport, uses);
  const autoUpload = new AutoUpload((path) => backups.uploadBackup(path));
  return {
    api: {
      ...accountOperations(service, transport, uses),
      publish: (request) =>
        jobs.run(request?.id, (signal) => deploySite(transport, uses.workDir, request, signal)),
      backupList: () => backups.list(),
      backupStatus: () => ({
        enabled: uses.autoEnabled(),
        connected: transport.ready(),
        ...autoUpload.state(),
      }),
      backupUpload: (path) => backups.uploadBackup(path),
      backupDownload: (id) => backups.downloadBackup(id),
      backupDelete: (id) => backups.delete(id),
    },
    autoBackup({ path }) {
      if (uses.autoEnabled() && transport.ready()) autoUpload.add(path);
    },
    transport,
  };
}
