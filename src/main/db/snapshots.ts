import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Db } from './database';

const KEPT = 5;

/** Copies the whole database before its schema changes, and keeps only the newest copies. Answers the copy's path. */
export function snapshotDatabase(db: Db, dir: string, fromVersion: number, keep = KEPT): string {
  mkdirSync(dir, { recursive: true });
  const older = snapshotsIn(dir);
  const file = join(dir, `dovra-v${fromVersion}-${Date.now()}.db`);
  try {
    db.prepare('VACUUM INTO ?').run(file);
  } catch (error) {
    // Half a copy would only fill the disk further.
    rmSync(file, { force: true });
    throw error;
  }
  for (const name of older.slice(keep - 1)) rmSync(join(dir, name), { force: true });
  return file;
}

/** Newest first. */
function snapshotsIn(dir: string): string[] {
  const takenAt = (name: string) => Number(/^dovra-v.*-(\d+)\.db$/.exec(name)?.[1]);
  return readdirSync(dir)
    .filter((name) => takenAt(name) >= 0)
    .sort((a, b) => takenAt(b) - takenAt(a));
}
