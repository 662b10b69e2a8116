import { statSync } from 'node:fs';
import { resolve } from 'node:path';

/** Whether two paths are spellings of one. Letter case is ignored only where the file system ignores it. */
export function isSamePath(one: string, other: string): boolean {
  const [a, b] = [resolve(one), resolve(other)];
  if (a === b) return true;
  if (a.toLowerCase() !== b.toLowerCase()) return false;
  try {
    const [first, second] = [statSync(a, { bigint: true }), statSync(b, { bigint: true })];
    return first.dev === second.dev && first.ino === second.ino;
  } catch {
    return false;
  }
}
