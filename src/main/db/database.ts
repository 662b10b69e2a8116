import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';

export type Db = Database.Database;

/** Gives the current time as ISO text. */
export type Clock = () => string;

export const DB_FILE = 'dovra.db';

export function openDatabase(file: string): Db {
  mkdirSync(dirname(file), { recursive: true });
  // Calls run on the core's only thread: waiting for another program's lock would freeze the app.
  const db = new Database(file, { timeout: 0 });
  try {
    db.pragma('foreign_keys = ON');
    db.pragma('journal_mode = WAL');
    // The binding lowers SQLite's own default, with which a change outlives a power cut too.
    db.pragma('synchronous = FULL');
    // Text that a blur took out must not live on in the free room of the file.
    db.pragma('secure_delete = ON');
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/** Runs `work` in one transaction, or as part of the one already open. `work` must not wait on anything. */
export function transaction<T>(db: Db, work: () => T): T {
  if (db.inTransaction) return work();
  db.exec('BEGIN');
  try {
    const result = work();
    db.exec('COMMIT');
    return result;
  } catch (error) {
    rollBack(db);
    throw error;
  }
}

/** Never throws, so that the first error reaches the caller: SQLite may have rolled back by itself already. */
function rollBack(db: Db): void {
  try {
    if (db.inTransaction) db.exec('ROLLBACK');
  } catch (error) {
    console.error('[library] rolling back failed', error);
  }
}

/** The parameters of an `IN (…)` clause. */
export function placeholders(count: number): string {
  return Array(count).fill('?').join(', ');
}

let lastTime = 0;

/** Always later than the value before it: search and sync tell a changed record by its change time. */
export function nowIso(): string {
  lastTime = Math.max(Date.now(), lastTime + 1);
  return new Date(lastTime).toISOString();
}
