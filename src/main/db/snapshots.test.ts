import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { checkLibraryFile } from './check';
import { GuideRepo } from './guides';
import { snapshotDatabase } from './snapshots';
import { testLibrary } from './testLibrary';

it('copies the library and keeps the newest copies, also when the clock was set back', () => {
  const { db, dataDir } = testLibrary();
  new GuideRepo(db).create();
  const dir = join(dataDir, 'snapshots');
  const first = snapshotDatabase(db, dir, 6);
  const future = Date.now() + 1_000_000;
  const later = [9, 10, 11].map((n) => `dovra-v${n}-${future + n}.db`);
  for (const name of [...later, 'dovra-v7-1.db', 'notes.db']) writeFileSync(join(dir, name), '');
  expect(checkLibraryFile(first)).toBeNull();

  const last = snapshotDatabase(db, dir, 8, 4);
  expect(
    readdirSync(dir)
      .map((name) => join(dir, name))
      .sort(),
  ).toEqual(
    [...later, 'notes.db']
      .map((name) => join(dir, name))
      .concat(last)
      .sort(),
  );
});

it('leaves no half copy behind', () => {
  const { db, dataDir } = testLibrary();
  const dir = join(dataDir, 'snapshots');
  db.exec('BEGIN');
  expect(() => snapshotDatabase(db, dir, 6)).toThrow('VACUUM');
  expect(readdirSync(dir)).toEqual([]);
});
