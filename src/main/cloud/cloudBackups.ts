import { mkdir, open, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { CloudBackupEntry, CloudBackupList } from '@shared/cloud';
import { dateOrNull, numberOr, objectOrNull, textOr } from '@shared/json';
import { BACKUP_FILE_EXT, type BackupFileInfo } from '@shared/transfer/backups';
import { addWhole } from '../export/files';
import { stamp } from '../transfer/backup/backupFolder';
import type { BackupService } from '../transfer/backup/backupService';
import { workPath } from '../workFiles';
import { CloudError, unreadable } from './cloudError';
import { decryptFile, encryptedSize, encryptFile } from './container';
import { backupId } from './ids';
import { type CloudTransport, notConnected } from './transport';

const BACKUPS = '/api/v1/backups';

export interface CloudBackupUses {
  backups: Pick<BackupService, 'folder' | 'find' | 'adopt'>;
  computer: string;
  version: string;
}

function readEntry(value: unknown): CloudBackupEntry {
  const entry = objectOrNull(value) ?? {};
  const takenAt = dateOrNull(entry.takenAt);
  if (!takenAt) throw unreadable();
  return {
    id: textOr(entry.id, ''),
    takenAt,
    auto: entry.auto === true,
    guides: numberOr(entry.guides, null),
    steps: numberOr(entry.steps, null),
    size: numberOr(entry.size, -1),
    plainSize: numberOr(entry.plainSize, 0),
    device: textOr(entry.device, ''),
  };
}

function openInto(folder: string, sealed: string, key: Buffer, takenAt: Date): Promise<string> {
  const pathFor = (taken: number) => {
    const mark = taken === 0 ? 'from cloud' : `from cloud ${taken + 1}`;
    return join(folder, `Dovra backup ${stamp(takenAt)} (${mark}).${BACKUP_FILE_EXT}`);
  };
  return addWhole(pathFor, async (beside) => {
    await decryptFile(sealed, beside, key);
    const file = await open(beside, 'r+');
    try {
      // Recovery from a damaged library picks the newest backup by its file time.
      await file.utimes(takenAt, takenAt);
      await file.sync();
    } finally {
      await file.close();
    }
  });
}

/** Encrypted copies of the local backups. */
export class CloudBackups {
  constructor(
    private readonly transport: CloudTransport,
    private readonly uses: CloudBackupUses,
  ) {}

  async list(): Promise<CloudBackupList> {
    const { backups, usedBytes, limitBytes } = await this.transport.request(BACKUPS);
    if (!Array.isArray(backups)) throw unreadable();
    return {
      backups: backups.map(readEntry),
      usedBytes: numberOr(usedBytes, 0),
      limitBytes: numberOr(limitBytes, null),
    };
  }

  async uploadBackup(path: string): Promise<CloudBackupEntry> {
    const { transport, uses } = this;
    if (!transport.ready()) throw notConnected();
    const backup = uses.backups.find(textOr(path, ''));
    if (!backup) throw new CloudError('Choose a backup from your backup folder.');
    const { size: plainSize } = await stat(backup.path);
    const size = encryptedSize(plainSize);
    const known = (count: number) => (count < 0 ? undefined : count);
    const started = await transport.request(BACKUPS, {
      method: 'POST',
      body: {
        size,
        plainSize,
        takenAt: backup.createdAt,
        auto: backup.auto,
        guides: known(backup.guides),
        steps: known(backup.steps),
        device: uses.computer,
        app: `Dovra ${uses.version}`,
      },
    });
    const id = backupId(started.id);
    const sealed = workPath('upload', '.enc');
    try {
      if ((await encryptFile(backup.path, sealed, transport.key(started.key))).size !== size)
        throw new CloudError('The backup changed while it was being prepared. Try again.');
      await transport.upload(started.upload, sealed, size);
      return readEntry((await transport.request(`${BACKUPS}/${id}/finish`, { method: 'POST' })).backup);
    } catch (error) {
      await this.delete(id).catch(() => {});
      throw error;
    } finally {
      await rm(sealed, { force: true });
    }
  }

  /** The copy becomes an ordinary backup in the backup folder. */
  async downloadBackup(id: string): Promise<BackupFileInfo> {
    const { transport } = this;
    const { backups } = this.uses;
    const answer = await transport.request(this.pathOf(id));
    const key = transport.key(answer.key);
    const { takenAt, auto, guides, steps, size } = readEntry(answer.backup);
    const taken = new Date(takenAt);
    const folder = backups.folder();
    await mkdir(folder, { recursive: true });
    const sealed = workPath('download', '.enc');
    try {
      await transport.download(objectOrNull(answer.download)?.url, sealed, size);
      const path = await openInto(folder, sealed, key, taken);
      backups.adopt(path, { createdAt: taken.toISOString(), auto, guides: guides ?? -1, steps: steps ?? -1 });
      const backup = backups.find(path);
      if (!backup)
        throw new CloudError('The backup was downloaded but Dovra can’t find it in the backup folder.');
      return backup;
    } finally {
      await rm(sealed, { force: true });
    }
  }

  async delete(id: string): Promise<void> {
    await this.transport.request(this.pathOf(id), { method: 'DELETE' });
  }

  private pathOf(id: string): string {
    if (!this.transport.ready()) throw notConnected();
    return `${BACKUPS}/${backupId(id)}`;
  }
}
