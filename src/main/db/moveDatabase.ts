import { existsSync, renameSync } from 'node:fs';

/** Moves a closed database with its side files. */
export function moveDatabase(from: string, to: string): void {
  // The main file goes last: an interrupted move is then taken up again at the next start.
  for (const suffix of ['-wal', '-shm', '']) {
    if (existsSync(from + suffix)) renameSync(from + suffix, to + suffix);
  }
}
