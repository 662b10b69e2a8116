import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { DB_FILE, type Db, openDatabase } from './database';
import { currentVersion, migrate, migrations } from './migrations';

/** An empty folder that goes when the test ends. */
export function testFolder(): string {
  const dir = mkdtempSync(join(tmpdir(), 'dovra-test-'));
  onTestFinished(() => rmSync(dir, { recursive: true, force: true }));
  return dir;
}

interface TestLibrary {
  db: Db;
  /** The data folder, with the library file in it. */
  dataDir: string;
}

/** A library for the running test, fresh if the folder has none. Call it in the test or in `beforeEach`. */
export function testLibrary(dataDir = join(testFolder(), 'data')): TestLibrary {
  const db = openDatabase(join(dataDir, DB_FILE));
  onTestFinished(() => {
    db.close();
  });
  migrate(db);
  return { db, dataDir };
}

/** A library file as an earlier version left it. */
export function writeOldLibrary(file: string, version: number): void {
  const db = openDatabase(file);
  currentVersion(db);
  for (const migration of migrations.filter((known) => known.version <= version)) {
    db.exec(migration.up);
    db.prepare("INSERT INTO schema_migrations VALUES (?, ?, '')").run(migration.version, migration.name);
  }
  db.close();
}
