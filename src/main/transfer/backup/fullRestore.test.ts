import { mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { DB_FILE, type Db, openDatabase } from '../../db/database';
import { GuideRepo } from '../../db/guides';
import { LATEST_SCHEMA, migrate } from '../../db/migrations';
import { type SyncLink, SyncLinks } from '../../db/syncLinks';
import { testFolder } from '../../db/testLibrary';
import { PENDING_SCANS, readOwedScans } from '../../scan/pendingScans';
import { writeArchive } from '../zip/writeArchive';
import { writeBackup } from './backupFile';
import { applyPendingRestore, finishInterruptedRestore, requestRestore } from './fullRestore';

let userData: string;
let dataDir: string;

beforeEach(() => {
  userData = testFolder();
  dataDir = join(userData, 'data');
});

const backup = () => join(userData, 'a.dovra-backup');
const restore = async () => (await applyPendingRestore(userData, dataDir)).failure;
const folders = () => readdirSync(userData).filter((name) => name.startsWith('data'));

/** A library with one guide, which has a picture. */
function writeLibrary(folder: string, title: string): Db {
  const db = openDatabase(join(folder, DB_FILE));
  migrate(db);
  new GuideRepo(db).create({ title });
  mkdirSync(join(folder, 'guides/g1'), { recursive: true });
  writeFileSync(join(folder, 'guides/g1/a.png'), `picture of ${title}`);
  writeFileSync(join(folder, PENDING_SCANS), JSON.stringify({ [title]: true }));
  return db;
}

async function backUp(title: string, sql = ''): Promise<void> {
  const other = testFolder();
  const db = writeLibrary(other, title);
  db.exec(sql);
  await writeBackup(
    backup(),
    { dataDir: other, userData: other, version: '1' },
    { createdAt: '', auto: false },
  );
  db.close();
  requestRestore(userData, backup());
}

function titles(folder = dataDir): string[] {
  const db = openDatabase(join(folder, DB_FILE));
  const list = new GuideRepo(db).list().map((guide) => guide.title);
  db.close();
  return [...list, readFileSync(join(folder, 'guides/g1/a.png'), 'utf8')];
}

test('a backup takes the place of the library, which stays beside it', async () => {
  expect(await restore()).toBeNull();
  await backUp('First');
  expect(await restore()).toBeNull();
  expect(titles()).toEqual(['First', 'picture of First']);
  expect(folders()).toEqual(['data']);

  await backUp('Second');
  expect(await restore()).toBeNull();
  expect(titles()).toEqual(['Second', 'picture of Second']);
  expect([...readOwedScans(join(dataDir, PENDING_SCANS))]).toEqual([['Second', true]]);
  expect(titles(join(userData, 'data-before-restore'))).toEqual(['First', 'picture of First']);
  // Nothing is restored twice.
  expect(await restore()).toBeNull();
  expect(folders()).toEqual(['data', 'data-before-restore']);
});

test('the three libraries that were replaced last stay', async () => {
  writeLibrary(dataDir, 'Mine').close();
  const replaced = [];
  for (const title of ['Monday', 'Tuesday', 'Wednesday', 'Thursday']) {
    await backUp(title);
    expect(await restore()).toBeNull();
    replaced.push(folders().flatMap((name) => titles(join(userData, name))[0] ?? []));
  }
  expect(replaced).toEqual([
    ['Monday', 'Mine'],
    ['Tuesday', 'Monday', 'Mine'],
    ['Wednesday', 'Tuesday', 'Monday', 'Mine'],
    ['Thursday', 'Wednesday', 'Tuesday', 'Monday'],
  ]);
});

test('all but a damaged picture comes back, and the steps that lack it are named', async () => {
  await backUp(
    'Theirs',
    `INSERT INTO guides (id, title, created_at, updated_at) VALUES ('g1', 'Printer', '', '');
     INSERT INTO guide_sync (guide_id, cloud_id, revision, local_updated_at, synced_at)
     VALUES ('g1', 'c', 3, '', '')`,
  );
  const bytes = readFileSync(backup(), 'latin1').replace('picture of', 'pixture of');
  writeFileSync(backup(), bytes, 'latin1');
  expect(await applyPendingRestore(userData, dataDir)).toEqual({
    failure: null,
    lostPictures: ['“Printer”'],
  });
  expect(readdirSync(join(dataDir, 'guides'))).toEqual([]);
  const db = openDatabase(join(dataDir, DB_FILE));
  const { revision } = db.prepare('SELECT revision FROM guide_sync').get() as SyncLink;
  db.close();
  // The next pass fetches the guide again, with its picture.
  expect(revision).toBe(2);
});

test.each([
  ['is gone', async () => renameSync(backup(), join(userData, 'b')), 'ENOENT'],
  ['is damaged', async () => writeFileSync(backup(), 'text'), 'This file isn’t a valid archive'],
  ['is another archive', () => writeArchive(backup(), []), 'This isn’t a Dovra backup'],
  [
    'holds a library with programs',
    () => backUp('', 'CREATE VIEW v AS SELECT 1'),
    'This file isn’t a Dovra library (it contains programs Dovra doesn’t use).',
  ],
  ['holds another database', () => backUp('', 'DROP TABLE folders'), 'This file isn’t a Dovra library.'],
  [
    'cannot be brought up to date',
    () => backUp('', 'DELETE FROM schema_migrations WHERE version > 7'),
    'The library in it couldn’t be brought up to date (duplicate column name: keep_off_sites).',
  ],
  [
    'is from a newer version',
    () => backUp('', `INSERT INTO schema_migrations VALUES (${LATEST_SCHEMA + 1}, '', '')`),
    'This library was last used by a newer version of Dovra. Update Dovra to open it.',
  ],
])('a backup that %s leaves the library as it was', async (_, change, failure) => {
  writeLibrary(dataDir, 'Mine').close();
  await backUp('Theirs');
  await change();
  expect(await restore()).toContain(`Restoring a.dovra-backup failed: ${failure}`);
  expect(await restore()).toBeNull();
  expect(titles()).toEqual(['Mine', 'picture of Mine']);
  expect(folders()).toEqual(['data']);
});

test('a guide whose sync was stopped stays so after restores, unless it was kept again', async () => {
  const synced = (id: string) => `
    INSERT INTO guides (id, title, created_at, updated_at) VALUES ('${id}', '', '', '');
    INSERT INTO guide_sync VALUES ('${id}', 'cloud ${id}', 3, 'then', '', '');`;
  const all = ['stopped', 'kept again', 'stopped later'].map(synced).join('');
  const inLibrary = <T>(work: (links: SyncLinks) => T): T => {
    const db = openDatabase(join(dataDir, DB_FILE));
    const result = work(new SyncLinks(db, () => ''));
    db.close();
    return result;
  };
  const linkedAfter = async (sql: string) => {
    await backUp('Theirs', sql);
    expect(await restore()).toBeNull();
    return inLibrary((links) => links.all().map(({ guideId }) => guideId));
  };
  await linkedAfter(all);
  inLibrary((links) => {
    for (const id of ['stopped', 'kept again']) links.remove(id);
    links.saveLink('kept again', 'cloud kept again', 3, { is: 'edited' });
  });
  expect(await linkedAfter(all)).toEqual(['kept again', 'stopped later']);
  inLibrary((links) => links.remove('stopped later'));
  // Also where a backup in between knows nothing of them.
  expect(await linkedAfter('')).toEqual([]);
  expect(await linkedAfter(all)).toEqual(['kept again']);
});

test('a restore that was cut off between its two moves is finished by the next start', async () => {
  writeLibrary(dataDir, 'Mine').close();
  await backUp('Theirs');
  expect(await restore()).toBeNull();
  renameSync(dataDir, join(userData, 'data-restoring'));

  finishInterruptedRestore(userData, dataDir);
  expect(titles()).toEqual(['Theirs', 'picture of Theirs']);
  expect(titles(join(userData, 'data-before-restore'))).toEqual(['Mine', 'picture of Mine']);
  finishInterruptedRestore(userData, dataDir);
  expect(folders()).toEqual(['data', 'data-before-restore']);
});
