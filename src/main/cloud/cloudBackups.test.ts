import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { defaultBackupPreferences } from '@shared/transfer/backups';
import { expect, it, onTestFinished, vi } from 'vitest';
import { testCloud, testCloudService } from '../../../test/support/cloudService/testCloud';
import { Reply } from '../../../test/support/standInServer';
import { testFolder, testLibrary } from '../db/testLibrary';
import { BackupService } from '../transfer/backup/backupService';

const TAKEN = new Date(2024, 2, 4, 5, 6, 7);

async function setUp(autoEnabled = () => false) {
  const service = await testCloudService();
  const { dataDir } = testLibrary();
  const backups = new BackupService({
    dataDir,
    userData: dirname(dataDir),
    version: '1',
    settings: () => defaultBackupPreferences,
    clock: () => TAKEN,
  });
  const backup = await backups.create(true);
  const tmp = testFolder();
  vi.stubEnv('TMPDIR', tmp);
  onTestFinished(() => void vi.unstubAllEnvs());
  return { service, backups, backup, tmp, ...testCloud(service, { backups, autoEnabled }) };
}

it('brings a backup back under a name of its own, with the time it was taken', async () => {
  const { api, backup, tmp } = await setUp();
  const { id } = await api.backupUpload(backup.path);
  expect((await api.backupList()).backups).toMatchObject([{ id, auto: true, guides: 0, device: 'office' }]);

  const copies = await Promise.all([api.backupDownload(id), api.backupDownload(id)]);
  expect(copies.map(({ name }) => name).sort()).toEqual([
    'Dovra backup 2024-03-04 05-06-07 (from cloud 2).dovra-backup',
    'Dovra backup 2024-03-04 05-06-07 (from cloud).dovra-backup',
  ]);
  for (const copy of copies) {
    expect(copy).toMatchObject({ createdAt: backup.createdAt, auto: true, guides: 0 });
    expect(statSync(copy.path).mtime).toEqual(TAKEN);
    expect(statSync(copy.path).mode & 0o777).toBe(0o600);
    expect(readFileSync(copy.path)).toEqual(readFileSync(backup.path));
  }
  await api.backupDelete(id);
  expect((await api.backupList()).backups).toEqual([]);
  expect(readdirSync(tmp)).toEqual([]);
});

it('leaves nothing behind when an upload or a download fails', async () => {
  const { api, backup, backups, service, tmp } = await setUp();
  service.fault('PUT *', new Reply(503), 3);
  await expect(api.backupUpload(backup.path)).rejects.toMatchObject({ status: 503 });
  expect(service.backups.size).toBe(0);

  const { id } = await api.backupUpload(backup.path);
  service.backups.get(id)!.key = Buffer.alloc(32).toString('base64');
  await expect(api.backupDownload(id)).rejects.toThrow('couldn’t be decrypted');
  expect([readdirSync(backups.folder()), readdirSync(tmp)]).toEqual([[backup.name], []]);
});

it('uploads only from the backup folder, and puts only ids into paths', async () => {
  const { api, backups, service } = await setUp();
  await expect(api.backupUpload('/etc/passwd')).rejects.toThrow('Choose a backup from your backup folder.');
  await expect(api.backupDelete('../sites')).rejects.toThrow('That backup doesn’t exist.');
  expect(service.requests).toEqual([]);

  const byHand = join(backups.folder(), 'mine.dovra-backup');
  writeFileSync(byHand, 'content');
  expect(await api.backupUpload(byHand)).toMatchObject({ guides: null, steps: null, plainSize: 7 });
});

it('uploads new backups in turn while that is switched on, and remembers a failure', async () => {
  let enabled = false;
  const { api, autoBackup, backup, service } = await setUp(() => enabled);
  const settled = () => expect.poll(api.backupStatus).toMatchObject({ uploading: false });
  autoBackup(backup);
  expect(await api.backupStatus()).toMatchObject({ uploading: false });

  enabled = true;
  service.limitBytes = 1;
  autoBackup(backup);
  await settled();
  expect(await api.backupStatus()).toMatchObject({
    lastError: 'Your cloud storage is full.',
    lastUploadAt: null,
  });

  service.limitBytes = null;
  autoBackup(backup);
  autoBackup(backup);
  await settled();
  expect(await api.backupStatus()).toMatchObject({ lastError: null, lastUploadAt: expect.any(String) });
  expect(service.requests.map(({ method }) => method).join(' ')).toBe('POST POST PUT POST POST PUT POST');
});
