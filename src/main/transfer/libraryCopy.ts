import { copyFileSync, existsSync, linkSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { DB_FILE, type Db } from '../db/database';

export const PICTURES = 'guides';

export interface CopiedLibrary {
  /** All files of the copy, as paths inside it with forward slashes: the library file first. */
  files: string[];
  guides: number;
  steps: number;
}

/**
 * Copies the library as it is at this moment into a folder of its own. Pictures never change once they are
 * stored, so they are only linked: that takes no space, and they stay when the library drops them.
 */
export function copyLibrary(db: Db, dataDir: string, into: string): CopiedLibrary {
  rmSync(into, { recursive: true, force: true });
  mkdirSync(into, { recursive: true });
  // Compacts, so that nothing deleted lives on in the copy.
  db.prepare('VACUUM INTO ?').run(join(into, DB_FILE));
  const files = [DB_FILE];
  if (existsSync(join(dataDir, PICTURES))) linkFolder(dataDir, into, PICTURES, files);
  const count = (rows: string) => db.prepare(`SELECT count(*) FROM ${rows}`).pluck().get() as number;
  return { files, guides: count('guides'), steps: count('steps WHERE deleted_at IS NULL') };
}

function linkFolder(from: string, into: string, folder: string, files: string[]): void {
  mkdirSync(join(into, folder));
  for (const entry of readdirSync(join(from, folder), { withFileTypes: true })) {
    const path = `${folder}/${entry.name}`;
    if (entry.isDirectory()) linkFolder(from, into, path, files);
    if (!entry.isFile()) continue;
    link(join(from, path), join(into, path));
    files.push(path);
  }
}

function link(from: string, to: string): void {
  try {
    linkSync(from, to);
  } catch {
    // Not every file system knows links.
    copyFileSync(from, to);
  }
}
