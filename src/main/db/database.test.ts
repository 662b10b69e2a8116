import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type Db, nowIso, openDatabase, transaction } from './database';
import { testFolder } from './testLibrary';

describe('nowIso', () => {
  afterEach(() => {
    vi.useRealTimers();
  });

  it('always gives a later time, also after the clock was set back', () => {
    vi.useFakeTimers({ now: Date.now() + 10_000 });
    const times = [nowIso(), nowIso()];
    vi.setSystemTime(Date.now() - 3_600_000);
    times.push(nowIso());
    const [first = 0, ...later] = times.map(Date.parse);
    expect(later).toEqual([first + 1, first + 2]);
  });
});

describe('transaction', () => {
  let db: Db;
  const insert = (id: number, parent: number | null = null) =>
    db.prepare('INSERT INTO item VALUES (?, ?)').run(id, parent);
  const ids = () => db.prepare('SELECT id FROM item ORDER BY id').pluck().all();

  beforeEach(() => {
    db = openDatabase(join(testFolder(), 'new', 'folder', 'test.db'));
    db.exec('CREATE TABLE item (id INTEGER PRIMARY KEY, parent INTEGER REFERENCES item(id))');
    return () => {
      db.close();
    };
  });

  it('rolls back the writes of an inner call with those of the outer one', () => {
    const work = () =>
      transaction(db, () => {
        insert(1);
        transaction(db, () => insert(2));
        throw new Error('stop');
      });
    expect(work).toThrow('stop');
    expect(ids()).toEqual([]);
  });

  it('leaves no transaction open when committing fails', () => {
    const work = () =>
      transaction(db, () => {
        db.pragma('defer_foreign_keys = ON');
        insert(1, 99);
      });
    expect(work).toThrow('FOREIGN KEY constraint failed');
    expect(db.inTransaction).toBe(false);
    transaction(db, () => insert(2));
    expect(ids()).toEqual([2]);
  });

  it('reports the first error when SQLite has rolled back by itself', () => {
    insert(1);
    const work = () => transaction(db, () => db.exec('INSERT OR ROLLBACK INTO item VALUES (1, NULL)'));
    expect(work).toThrow('UNIQUE constraint failed');
  });
});
