import {
  closeSync,
  copyFileSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from 'node:fs';
import { dirname } from 'node:path';

/** Writes "<file>.tmp" down to the disk and answers its path. */
function writeBeside(file: string, data: string | Uint8Array, mode?: number): string {
  const beside = `${file}.tmp`;
  mkdirSync(dirname(file), { recursive: true });
  const handle = openSync(beside, 'w', mode);
  try {
    writeFileSync(handle, data);
    fsyncSync(handle);
  } finally {
    closeSync(handle);
  }
  return beside;
}

function readJson(file: string): unknown {
  return JSON.parse(readFileSync(file, 'utf8'));
}

/** Replaces a file in one go: whatever happens, it is whole. */
export function replaceFile(file: string, data: string | Uint8Array, mode?: number): void {
  renameSync(writeBeside(file, data, mode), file);
}

/** Replaces a JSON file in one go and keeps the one before as "<file>.bak". */
export function writeFileAtomic(file: string, text: string): void {
  const beside = writeBeside(file, text);
  try {
    readJson(file);
    copyFileSync(file, `${file}.bak`);
  } catch {
    // Missing or damaged: the last good copy stays.
  }
  renameSync(beside, file);
}

/** The value of a JSON file, of its last good copy when it is missing or damaged, else null. */
export function readJsonWithBackup(file: string): unknown {
  for (const candidate of [file, `${file}.bak`]) {
    try {
      return readJson(candidate);
    } catch {
      // Try the next one.
    }
  }
  return null;
}
