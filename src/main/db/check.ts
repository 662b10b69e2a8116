import { existsSync, statSync } from 'node:fs';
import Database from 'better-sqlite3';
import type { Db } from './database';
import { LATEST_SCHEMA } from './migrations';

export interface LibraryProblem {
  kind: 'damaged' | 'foreign' | 'newer';
  /** A sentence for the person. */
  message: string;
}

const damaged = (message: string): LibraryProblem => ({ kind: 'damaged', message });

const DAMAGED = damaged('The library file is damaged.');

/** A read-only connection to a file that may hold anything. */
export function openForeign(file: string): Db {
  const db = new Database(file, { readonly: true, timeout: 0 });
  try {
    db.pragma('trusted_schema = OFF');
    db.pragma('cell_size_check = ON');
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

interface CheckOptions {
  /** Tables that the library must hold. */
  requireTables?: string[];
}

/** Never writes and never throws. */
export function inspectLibrary(db: Db, options: CheckOptions = {}): LibraryProblem | null {
  try {
    if (!isSound(db)) return DAMAGED;
    const tables = names(db, "type = 'table'");
    if (options.requireTables?.some((table) => !tables.includes(table))) {
      return { kind: 'foreign', message: 'This file isn’t a Dovra library.' };
    }
    if (names(db, "type IN ('trigger', 'view')").length > 0) {
      return {
        kind: 'foreign',
        message: 'This file isn’t a Dovra library (it contains programs Dovra doesn’t use).',
      };
    }
    if (tables.includes('schema_migrations') && newestMigration(db) > LATEST_SCHEMA) {
      return {
        kind: 'newer',
        message: 'This library was last used by a newer version of Dovra. Update Dovra to open it.',
      };
    }
    return null;
  } catch {
    return DAMAGED;
  }
}

/** A missing file is no problem: a new library is made in its place. */
export function checkLibraryFile(file: string, options: CheckOptions = {}): LibraryProblem | null {
  if (!existsSync(file)) return null;
  try {
    if (statSync(file).size === 0) return damaged('The library file is empty.');
  } catch {
    return damaged('The library file can’t be read.');
  }
  try {
    const db = openForeign(file);
    try {
      return inspectLibrary(db, options);
    } finally {
      db.close();
    }
  } catch {
    return DAMAGED;
  }
}

/**
 * Checks table by table. A check of the whole file would also read every text again to compare it with the
 * search index: six times slower at every start, for an index that can always be made anew.
 */
function isSound(db: Db): boolean {
  const check = db.prepare('SELECT * FROM pragma_quick_check(?)').pluck();
  return ['sqlite_schema', ...names(db, "type = 'table' AND rootpage > 0")].every((table) => {
    const findings = check.all(table);
    return findings.length === 1 && findings[0] === 'ok';
  });
}

function names(db: Db, condition: string): string[] {
  return db.prepare(`SELECT name FROM sqlite_schema WHERE ${condition}`).pluck().all() as string[];
}

function newestMigration(db: Db): number {
  return db.prepare('SELECT max(version) FROM schema_migrations').pluck().get() as number;
}
