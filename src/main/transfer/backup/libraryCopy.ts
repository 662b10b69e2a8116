import { copyFileSync, existsSync, linkSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { openForeign } from '../../db/check';
import { DB_FILE } from '../../db/database';
import { currentVersion } from '../../db/migrations';
import { PENDING_SCANS, readOwedScans } from '../../scan/pendingScans';

export const PICTURES = 'guides';

interface CopiedLibrary {
  /** All files of the copy, as paths inside it with forward slashes: the library file first. */
  files: string[];
  schema: number;
  guides: number;
  steps: number;
}

/**
 * Copies the library as it is at one moment into a folder of its own; others may go on changing it. Pictures
 * never change once they are stored, so they are only linked: that takes no space, and they stay when the
 * library drops them.
 */
export function copyLibrary(dataDir: string, into: string): CopiedLibrary {
  rmSync(into, { recursive: true, force: true });
  mkdirSync(into, { recursive: true, mode: 0o700 });
  const file = join(into, DB_FILE);
  const pictures = new Set<string>();
  // Before, as some may go while the library file is copied, and after, as others may come.
  linkFolder(dataDir, into, PICTURES, pictures);
  const owed = readOwedScans(join(dataDir, PENDING_SCANS));
  copyDatabase(join(dataDir, DB_FILE), file);
  linkFolder(dataDir, into, PICTURES, pictures);
  for (const [picture, redact] of readOwedScans(join(dataDir, PENDING_SCANS))) owed.set(picture, redact);
  const files = [DB_FILE, ...pictures];
  if (owed.size > 0) {
    // Without it, what these pictures show would never be blurred once they are restored.
    writeFileSync(join(into, PENDING_SCANS), JSON.stringify(Object.fromEntries(owed)));
    files.push(PENDING_SCANS);
  }
  return { files, ...contentOf(file) };
}

function copyDatabase(from: string, to: string): void {
  const db = new Database(from, { readonly: true });
  try {
    // Nobody needs the copy after a power cut, and others would wait for the disk too.
    db.pragma('synchronous = OFF');
    // Compacts, so that nothing deleted lives on in the copy.
    db.prepare('VACUUM INTO ?').run(to);
  } finally {
    db.close();
  }
}

function contentOf(file: string): Omit<CopiedLibrary, 'files'> {
  const db = openForeign(file);
  try {
    const count = (rows: string) => db.prepare(`SELECT count(*) FROM ${rows}`).pluck().get() as number;
    return {
      schema: currentVersion(db),
      guides: count('guides'),
      steps: count('steps WHERE deleted_at IS NULL'),
    };
  } finally {
    db.close();
  }
}

/** Adds what it links to `linked`, and leaves out what is there already. */
function linkFolder(from: string, into: string, folder: string, linked: Set<string>): void {
  const source = join(from, folder);
  mkdirSync(join(into, folder), { recursive: true });
  for (const entry of unlessGone(source, () => readdirSync(source, { withFileTypes: true })) ?? []) {
    const path = `${folder}/${entry.name}`;
    if (entry.isDirectory()) linkFolder(from, into, path, linked);
    if (!entry.isFile() || linked.has(path)) continue;
    if (unlessGone(join(from, path), () => link(join(from, path), join(into, path)))) linked.add(path);
  }
}

function link(from: string, to: string): true {
  try {
    linkSync(from, to);
  } catch {
    // Not every file system knows links.
    copyFileSync(from, to);
  }
  return true;
}

/** Others may remove files and folders at any time. */
function unlessGone<T>(path: string, use: () => T): T | null {
  try {
    return use();
  } catch (error) {
    if (existsSync(path)) throw error;
    return null;
  }
}
