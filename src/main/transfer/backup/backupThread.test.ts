import { rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { defaultBackupPreferences } from '@shared/transfer/backups';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildProgram } from '../../../../test/support/program';
import { GuideRepo } from '../../db/guides';
import { StepRepo } from '../../db/steps';
import { testFolder, testLibrary } from '../../db/testLibrary';
import { GuideFiles } from '../../library/files';
import { storeImage } from '../../library/images';
import { picture } from '../../service/testService';
import { BackupService } from './backupService';
import { inThreads } from './backupWork';

let script: string;
beforeAll(async () => {
  script = await buildProgram('src/main/transfer/backup/backupThread.ts');
});
afterAll(() => rmSync(dirname(script), { recursive: true }));

test('every step in a backup has its picture, though guides come and go while it is made', async () => {
  const { db, dataDir } = testLibrary();
  const [guides, steps] = [new GuideRepo(db), new StepRepo(db)];
  const files = new GuideFiles(join(dataDir, 'guides'));
  const add = () => {
    const { id } = guides.create();
    steps.create(id, { imagePath: storeImage(files, id, picture()) });
    return id;
  };
  const old = Array.from({ length: 300 }, add);
  const settings = () => defaultBackupPreferences;
  const work = inThreads(script);
  const backups = new BackupService({ dataDir, userData: testFolder(), settings, version: '1', work });

  const writing = backups.create();
  while (backups.status().running) {
    const gone = old.pop();
    if (gone) {
      guides.delete([gone]);
      files.removeGuide(gone);
    }
    add();
    await setImmediate();
  }
  const { path } = await writing;
  let found = 0;
  for await (const { pkg, image } of backups.open(path)) {
    for (const { imagePath } of pkg.steps) {
      expect(await image(imagePath!)).toEqual(Buffer.from(picture()));
      found += 1;
    }
  }
  expect(found).toBeGreaterThan(0);

  rmSync(path);
  await expect(work.unpackLibrary(path, '')).rejects.toMatchObject({ code: 'ENOENT' });
});

test('a failure of the database in the thread keeps its message', async () => {
  const settings = () => defaultBackupPreferences;
  const work = inThreads(script);
  const backups = new BackupService({
    dataDir: testFolder(),
    userData: testFolder(),
    settings,
    version: '1',
    work,
  });
  await expect(backups.create()).rejects.toThrow('unable to open database file');
  expect(backups.status().lastError).toBe('unable to open database file');
});
