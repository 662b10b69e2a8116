import { statSync } from 'node:fs';
import { resolve } from 'node:path';
import { run } from '../run';

/** The arguments that name existing guide files, as full paths, in their order. */
export function guideFilesIn(args: string[], workingDirectory: string): string[] {
  return args
    .filter((arg) => /\.(dovra|flgg)$/i.test(arg))
    .map((arg) => resolve(workingDirectory, arg))
    .filter(isFile);
}

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** Keeps the guide files of a start for the page to import; answers whether there were any. */
export function queueGuideFiles(args: string[], workingDirectory: string): boolean {
  const files = guideFilesIn(args, workingDirectory);
  for (const file of files) run.pickedFiles.allow(file);
  run.openFiles.push(...files);
  return files.length > 0;
}
