import { existsSync } from 'node:fs';
import { resolve } from 'node:path';

/** The arguments that name existing guide files, as full paths, in their order. */
export function guideFilesIn(args: string[], workingDirectory: string): string[] {
  return args
    .filter((arg) => /\.(dovra|flgg)$/i.test(arg))
    .map((arg) => resolve(workingDirectory, arg))
    .filter((path) => existsSync(path));
}
