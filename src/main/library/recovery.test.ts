import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeEach, describe, expect, it, onTestFinished } from 'vitest';
import type { LibraryProblem } from '../db/check';
import { type Db, openDatabase } from '../db/database';
import { GuideRepo } from '../db/guides';
import { LATEST_SCHEMA, migrate } from '../db/migrations';
import { snapshotDatabase } from '../db/snapshots';
import { testFolder, writeOldLibrary } from '../db/testLibrary';
import { messageFor } from '../errors';
import { writeBackup } from '../transfer/backup/backupFile';
import { newestBackup, openLibrary, type RecoveryAnswer } from './recovery';

let userData: string;
let dataDir: string;
let file: string;
let questions: { problem: LibraryProblem; backup: string | null }[];

beforeEach(() => {
  userData = testFolder();
  dataDir = join(userData, 'data');
  file = join(dataDir, 'dovra.db');
  questions = [];
});

function writeLibrary(path: string, guides: number, sql = ''): void {
  const db = openDatabase(path);
  migrate(db);
  const repo = new GuideRepo(db);
  for (let i = 0; i < guides; i++) repo.create({ title: `Guide ${i}` });
  db.exec(sql);
  db.close();
}

function writeStuckLibrary(path: string): void {
  writeOldLibrary(path, 6);
  const db = openDatabase(path);
  db.exec('CREATE TABLE guide_sync (in_the_way)');
  db.close();
}

function damagePages(path: string): void {
  const bytes = readFileSync(path);
  bytes.fill(0xa5, bytes.length / 2);
  writeFileSync(path, bytes);
}

const fingerprint = (path: string) => createHash('sha256').update(readFileSync(path)).digest('hex');

const unusable: { name: string; write: () => void; problem: LibraryProblem }[] = [
  {
    name: 'an empty file',
    write: () => {
      mkdirSync(dataDir);
      writeFileSync(file, '');
    },
    problem: { kind: 'damaged', message: 'The library file is empty.' },
  },
  {
    name: 'another kind of file',
    write: () => {
      mkdirSync(dataDir);
      writeFileSync(file, 'Just some text. '.repeat(1000));
    },
    problem: { kind: 'damaged', message: 'The library file is damaged.' },
  },
  {
    name: 'a library with damaged pages',
    write: () => {
      writeLibrary(file, 100);
      damagePages(file);
    },
    problem: { kind: 'damaged', message: 'The library file is damaged.' },
  },
  {
    name: 'a library with a trigger',
    write: () =>
      writeLibrary(file, 1, 'CREATE TRIGGER t AFTER INSERT ON guides BEGIN DELETE FROM guides; END'),
    problem: {
      kind: 'foreign',
      message: 'This file isn’t a Dovra library (it contains programs Dovra doesn’t use).',
    },
  },
  {
    name: 'a library that cannot be upgraded',
    write: () => writeStuckLibrary(file),
    problem: {
      kind: 'damaged',
      message: 'The library couldn’t be brought up to date (table guide_sync already exists).',
    },
  },
];

const newer: LibraryProblem = {
  kind: 'newer',
  message: 'This library was last used by a newer version of Dovra. Update Dovra to open it.',
};
const writeNewerLibrary = () =>
  writeLibrary(file, 1, `INSERT INTO schema_migrations VALUES (${LATEST_SCHEMA + 1}, 'later', '')`);

async function open(answer: RecoveryAnswer, prepare = (_db: Db) => {}) {
  const opened = await openLibrary({
    userData,
    dataDir,
    backupFolders: ['', join(userData, 'Backups')],
    ask: (problem, backup) => {
      questions.push({ problem, backup });
      return answer;
    },
    upgrade: (db) => {
      prepare(db);
      migrate(db, { beforeUpgrade: (from) => snapshotDatabase(db, join(dataDir, 'snapshots'), from) });
    },
  });
  onTestFinished(() => {
    opened.db?.close();
  });
  return opened;
}

const guideCount = (db: Db | null) => db && new GuideRepo(db).list().length;

describe('openLibrary', () => {
  it('makes a missing library, and opens it again, without a question', async () => {
    const first = await open('quit');
    expect(guideCount(first.db)).toBe(0);
    first.db?.close();
    expect((await open('quit')).db).not.toBeNull();
    expect(questions).toEqual([]);
    expect(existsSync(join(dataDir, 'snapshots'))).toBe(false);
  });

  it('copies an older library before it is upgraded', async () => {
    writeOldLibrary(file, 6);
    const { db, startupNotice } = await open('quit');
    expect(startupNotice).toBeNull();
    expect(guideCount(db)).toBe(0);
    expect(readdirSync(join(dataDir, 'snapshots'))).toEqual([expect.stringMatching(/^dovra-v6-\d+\.db$/)]);
  });

  it('leaves a newer library alone, whatever the answer', async () => {
    writeNewerLibrary();
    const before = fingerprint(file);
    expect(await open('fresh')).toEqual({ db: null, startupNotice: null });
    expect(questions).toEqual([{ problem: newer, backup: null }]);
    expect(fingerprint(file)).toBe(before);
  });

  it('blames no library for a folder that takes no files', async () => {
    // Not even root can write there.
    dataDir = '/proc/self';
    await expect(open('fresh')).rejects.toThrow(/^ENOENT|^EACCES/);
    expect(questions).toEqual([]);
  });

  it('blames no library for a disk without room to upgrade it', async () => {
    writeOldLibrary(file, 6);
    const failure = await open('fresh', (db) => db.pragma('max_page_count = 1')).catch(messageFor);
    expect(failure).toBe('Your disk is full. Free some space and try again.');
    expect(questions).toEqual([]);
  });

  it.each(['current', 'older'])('replaces no %s library that another program has locked', async (age) => {
    if (age === 'current') writeLibrary(file, 1);
    else writeOldLibrary(file, 6);
    const other = openDatabase(file);
    if (age === 'current') other.pragma('locking_mode = EXCLUSIVE');
    other.exec('BEGIN IMMEDIATE; UPDATE guides SET title = title');
    const failure = await open('fresh').catch(messageFor);
    other.close();
    expect(failure).toBe(`That file is in use by another program (${file}). Close it and try again.`);
    expect(questions).toEqual([]);
    expect((await open('quit')).db).not.toBeNull();
  });

  describe.each(unusable)('with $name', ({ write, problem }) => {
    it('changes nothing when the person quits', async () => {
      write();
      const before = fingerprint(file);
      expect(await open('quit')).toEqual({ db: null, startupNotice: null });
      expect(questions).toEqual([{ problem, backup: null }]);
      expect(fingerprint(file)).toBe(before);
    });

    // Without a backup, asking to restore one starts a new library too.
    it.each(['fresh', 'restore'] as const)('keeps the file and starts a new library (%s)', async (answer) => {
      write();
      const before = fingerprint(file);
      const { db, startupNotice } = await open(answer);
      expect(guideCount(db)).toBe(0);
      const kept = readdirSync(dataDir).find((name) => name.startsWith('damaged-library-')) ?? '';
      expect(fingerprint(join(dataDir, kept, 'dovra.db'))).toBe(before);
      expect(startupNotice?.title).toBe('Started a new library');
      expect(startupNotice?.detail).toMatch(
        `The damaged file was kept in ${join(dataDir, kept)}.\n\nYour screenshots`,
      );
    });
  });

  describe('with a backup', () => {
    let backup: string;

    beforeEach(() => {
      writeLibrary(file, 100);
      damagePages(file);
      backup = join(userData, 'Backups', 'b.dovra-backup');
    });

    /** Backs up another library than the damaged one. */
    async function backUp(write: (path: string) => void): Promise<void> {
      const other = testFolder();
      const path = join(other, 'dovra.db');
      write(path);
      openDatabase(path).close();
      mkdirSync(dirname(backup));
      await writeBackup(
        backup,
        { dataDir: other, userData: other, version: '1' },
        { createdAt: '', auto: false },
      );
    }

    it('restores it', async () => {
      await backUp((path) => writeLibrary(path, 3));
      const before = fingerprint(file);
      const { db, startupNotice } = await open('restore');
      expect(questions).toMatchObject([{ backup }]);
      expect(guideCount(db)).toBe(3);
      expect(startupNotice?.title).toBe('Library restored');
      expect(startupNotice?.detail).toContain(`Backup: ${backup}\n\n`);
      expect(fingerprint(join(userData, 'data-before-restore', 'dovra.db'))).toBe(before);
    });

    it.each([
      {
        name: 'cannot be read',
        write: () => {
          mkdirSync(dirname(backup));
          writeFileSync(backup, 'unreadable');
        },
        failure: 'Restoring b.dovra-backup failed: This file isn’t a valid archive ',
      },
      {
        name: 'cannot be brought up to date',
        write: () => backUp(writeStuckLibrary),
        failure:
          'Restoring b.dovra-backup failed: The library in it couldn’t be brought up to date (table guide_sync already exists).',
      },
    ])('starts a new library when the backup $name', async ({ write, failure }) => {
      await write();
      const before = fingerprint(file);
      const { db, startupNotice } = await open('restore');
      expect(guideCount(db)).toBe(0);
      expect(startupNotice?.detail).toContain(`Restoring your newest backup didn't work: ${failure}`);
      const [, folder = ''] = /kept in (.*)\.\n/.exec(startupNotice?.detail ?? '') ?? [];
      expect(fingerprint(join(folder, 'dovra.db'))).toBe(before);
    });
  });
});

it('finds the newest backup in any folder', () => {
  const folders = ['a', 'b'].map((name) => join(userData, name));
  const add = (folder: number, name: string, day: number) => {
    const path = join(folders[folder] ?? '', name);
    mkdirSync(folders[folder] ?? '', { recursive: true });
    writeFileSync(path, '');
    utimesSync(path, day * 86_400, day * 86_400);
    return path;
  };
  const old = add(0, 'old.dovra-backup', 1);
  const newest = add(1, 'NEW.DOVRA-BACKUP', 3);
  add(0, 'same.dovra-backup', 2);
  add(0, 'other.zip', 9);
  mkdirSync(join(userData, 'a', 'folder.dovra-backup'));
  expect(newestBackup(['', join(userData, 'none'), newest, ...folders])).toBe(newest);
  expect(newestBackup([])).toBeNull();
  // The others are of another computer.
  expect(newestBackup(folders, { [old]: {} })).toBe(old);
});
