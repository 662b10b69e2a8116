import { mkdirSync, readdirSync, statSync, truncateSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type BackupPreferences, defaultBackupPreferences } from '@shared/transfer/backups';
import { beforeEach, expect, test } from 'vitest';
import type { Db } from '../../db/database';
import { GuideRepo } from '../../db/guides';
import { LATEST_SCHEMA } from '../../db/migrations';
import { StepRepo } from '../../db/steps';
import { testFolder, testLibrary } from '../../db/testLibrary';
import { GuideFiles } from '../../library/files';
import { Archive, MAX_ENTRY } from '../zip/archive';
import { BackupService } from './backupService';

const DAY = 24 * 60 * 60 * 1000;

let db: Db;
let files: GuideFiles;
let userData: string;
let preferences: BackupPreferences;
let now: number;
let backups: BackupService;

beforeEach(() => {
  const library = testLibrary();
  db = library.db;
  files = new GuideFiles(join(library.dataDir, 'guides'));
  userData = testFolder();
  preferences = { ...defaultBackupPreferences };
  now = new Date('2026-05-04T10:00:00').getTime();
  const clock = () => new Date(now);
  backups = new BackupService({ ...library, userData, settings: () => preferences, version: '1.2', clock });
});

const names = () => backups.list().map(({ name }) => name);

test('a backup holds the library as it was when it was asked for', async () => {
  const guides = new GuideRepo(db);
  const steps = new StepRepo(db);
  const { id } = guides.create({ title: 'Printer' });
  const [_first, second] = [steps.create(id, {}), steps.create(id, {})];
  steps.trash([second!.id]);
  writeFileSync(join(files.ensureDir(id), 'a.png'), 'pixels');
  mkdirSync(files.pathFor(id, 'more'));
  writeFileSync(files.pathFor(id, 'more/b.png'), 'deeper');

  const written = backups.create();
  expect(backups.status().running).toBe(true);
  expect(backups.create(true)).toBe(written);
  guides.delete([id]);
  files.removeGuide(id);
  const backup = await written;
  expect(backup).toMatchObject({
    name: 'Dovra backup 2026-05-04 10-00-00.dovra-backup',
    guides: 1,
    steps: 1,
  });
  expect(backups.list()).toEqual([backup]);
  expect(statSync(backup.path).mode & 0o777).toBe(0o600);
  expect(readdirSync(userData).sort()).toEqual(['Backups', 'backups.json']);

  const archive = await Archive.open(backup.path, () => 1_000_000);
  const pictures = [`guides/${id}/a.png`, `guides/${id}/more/b.png`];
  expect(archive.names).toEqual(['dovra.db', ...pictures, 'manifest.json']);
  expect(await archive.json('manifest.json')).toEqual({
    format: 'dovra-backup',
    version: 1,
    schema: LATEST_SCHEMA,
    app: 'Dovra 1.2',
    createdAt: new Date(now).toISOString(),
    auto: false,
    guides: 1,
    steps: 1,
  });
});

test('automatic backups come in their interval, and a failed one waits as long', async () => {
  expect(backups.nextRunAt()).toBe(new Date(now).toISOString());
  const due = async (after: number) => {
    now += after;
    const { length } = names();
    await backups.tick();
    return names().length > length;
  };
  expect(await due(0)).toBe(true);
  expect(names()[0]).toBe('Dovra backup 2026-05-04 10-00-00 (auto).dovra-backup');
  expect(await due(DAY - 1000)).toBe(false);
  expect(await due(1000)).toBe(true);

  const folder = join(userData, 'Elsewhere');
  writeFileSync(folder, 'a file in the way');
  preferences.folder = folder;
  now += DAY;
  await backups.tick();
  expect(backups.status()).toMatchObject({
    lastRunAt: new Date(now).toISOString(),
    lastError: expect.stringContaining('EEXIST'),
    nextRunAt: new Date(now + DAY).toISOString(),
    backups: [],
  });
  preferences.folder = '';
  expect(await due(DAY)).toBe(true);
  expect(backups.status().lastError).toBeNull();

  // The clock was wrong until now.
  expect(await due(-100 * DAY)).toBe(true);
  preferences.auto = false;
  expect(await due(DAY)).toBe(false);
  expect(backups.nextRunAt()).toBeNull();
});

test('only the newest automatic backups stay, and whatever else lies in the folder', async () => {
  const ofAnotherComputer = 'Dovra backup 2020-01-01 10-00-00 (auto).dovra-backup';
  const fromCloud = 'Dovra backup 2020-01-01 10-00-00 (from cloud).dovra-backup';
  const others = ['Mine (auto).dovra-backup', ofAnotherComputer, fromCloud, 'Photos (auto).zip'];
  mkdirSync(backups.folder());
  for (const name of others) {
    writeFileSync(join(backups.folder(), name), '');
    utimesSync(join(backups.folder(), name), 1, 1);
  }
  const meta = { createdAt: new Date(1).toISOString(), auto: true, guides: 1, steps: 1 };
  backups.adopt(join(backups.folder(), fromCloud), meta);
  const manual = await backups.create();
  const made: string[] = [];
  for (let day = 0; day < 4; day += 1) {
    now += DAY;
    made.push((await backups.create(true)).name);
  }
  preferences.keep = 2;
  now += DAY;
  await backups.create();
  expect(names()).toEqual(expect.arrayContaining(made));

  // The clock was set back, so that the newest backup is the oldest by its time.
  now -= 200 * DAY;
  const newest = await backups.create(true);
  const kept = readdirSync(backups.folder());
  expect(kept).toEqual(expect.arrayContaining([...others, manual.name, newest.name]));
  expect(kept.filter((name) => made.includes(name))).toEqual(made.slice(3));
});

test('computers that back up to one folder in the same second keep all their backups', async () => {
  const folder = testFolder();
  const settings = () => ({ ...preferences, folder, keep: 1 });
  const clock = () => new Date(now);
  const computers = Array.from({ length: 4 }, (_, guides) => {
    const { db, dataDir } = testLibrary();
    for (let count = 0; count < guides; count += 1) new GuideRepo(db).create();
    return new BackupService({ dataDir, userData: testFolder(), settings, version: '1.2', clock });
  });
  const made = await Promise.all(computers.map((computer) => computer.create(true)));
  expect(readdirSync(folder).sort()).toEqual(
    ['00', '01', '02', '03'].map((second) => `Dovra backup 2026-05-04 10-00-${second} (auto).dovra-backup`),
  );
  for (const [guides, { path }] of made.entries()) {
    const archive = await Archive.open(path, () => 1_000_000);
    expect(await archive.json('manifest.json')).toMatchObject({ guides });
  }
});

test('a library that no reader would take back is not passed off as a backup', async () => {
  const { id } = new GuideRepo(db).create();
  const picture = join(files.ensureDir(id), 'a.png');
  writeFileSync(picture, '');
  truncateSync(picture, MAX_ENTRY + 1);
  const message = `Your library can’t be backed up: “guides/${id}/a.png” is larger than 512 MB.`;
  await expect(backups.create()).rejects.toThrow(message);
  expect(backups.status()).toMatchObject({ lastRunAt: null, lastError: message, backups: [] });
  expect(readdirSync(userData).sort()).toEqual(['Backups', 'backups.json']);
});
