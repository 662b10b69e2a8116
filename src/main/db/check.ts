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

/** What SQLite says of a search index that does not match its texts. */
const ABOUT_SEARCH_INDEX = /^(fts5: |(malformed|unable to validate the) inverted index for FTS5 table )/;

/**
 * Only a check of the whole file finds a page that two tables use. A faulty search index in sound pages costs no
 * library: it is rebuilt when it is next used.
 */
function isSound(db: Db): boolean {
  const findings = db.prepare('PRAGMA quick_check').pluck().all() as string[];
  return findings.every((finding) => finding === 'ok' || ABOUT_SEARCH_INDEX.test(finding));
}

function names(db: Db, condition: string): string[] {
  return db.prepare(`SELECT name FROM sqlite_schema WHERE ${condition}`).pluck().all() as string[];
}

function newestMigration(db: Db): number {
  return db.prepare('SELECT max(version) FROM schema_migrations').pluck().get() as number;
}
