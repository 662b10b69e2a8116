import { existsSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { DB_FILE } from './database';

export const LEGACY_DB_FILE = 'vantorelle.db';

/** Answers whether the library was moved from its earlier name. */
export function renameLegacyDatabase(dataDir: string): boolean {
  const from = join(dataDir, LEGACY_DB_FILE);
  const to = join(dataDir, DB_FILE);
  if (!existsSync(from) || existsSync(to)) return false;
  // The main file goes last: until then an interrupted move is taken up again at the next start.
  for (const suffix of ['-wal', '-shm', '']) {
    if (existsSync(from + suffix)) renameSync(from + suffix, to + suffix);
  }
  return true;
}
