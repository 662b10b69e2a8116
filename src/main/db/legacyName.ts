import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { DB_FILE } from './database';
import { moveDatabase } from './moveDatabase';

const LEGACY_DB_FILE = 'vantorelle.db';

/** Answers whether the library was moved from its earlier name. */
export function renameLegacyDatabase(dataDir: string): boolean {
  const from = join(dataDir, LEGACY_DB_FILE);
  const to = join(dataDir, DB_FILE);
  if (!existsSync(from) || existsSync(to)) return false;
  moveDatabase(from, to);
  return true;
}
