import { randomUUID } from 'node:crypto';
import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { ExportFile } from '@shared/export/job';
import { makeWorkFolder, noteUnfinished } from '../workFiles';
import { safeRelative } from './names';

/**
 * Puts a file or a new folder in place once `write` has filled it beside its path: neither a full disk nor a power
 * cut leaves half of it or costs the file it replaces, which `write` has to get down to the disk for that.
 */
export async function replaceWhole(
  path: string,
  write: (beside: string) => Promise<void>,
  place = (beside: string) => rename(beside, path),
): Promise<void> {
  const beside = `${path}.${randomUUID().slice(0, 8)}.tmp`;
  const finished = noteUnfinished(beside);
  try {
    await write(beside);
    await place(beside);
    await finished();
  } catch (error) {
    await rm(beside, { recursive: true, force: true }).catch(() => {});
    // The person knows the file by its own name.
    const failure = error as Partial<Record<'path' | 'dest' | 'message', string>>;
    for (const field of ['path', 'dest', 'message'] as const)
      if (failure?.[field]?.includes(beside)) failure[field] = failure[field].replace(beside, path);
    throw error;
  }
}

/**
 * Like `replaceWhole`, but never replaces a file: the new one gets the first free path, which is returned. Other
 * computers may write to the same folder at the same time.
 */
export async function addWhole(
  pathFor: (taken: number) => string,
  write: (beside: string) => Promise<void>,
): Promise<string> {
  let path = pathFor(0);
  await replaceWhole(path, write, async (beside) => {
    path = await reserve(pathFor);
    try {
      await rename(beside, path);
    } catch (error) {
      await rm(path, { force: true }).catch(() => {});
      throw error;
    }
  });
  return path;
}

/** Creates an empty file at the first free path. Unlike hard links, this works on every file system. */
async function reserve(pathFor: (taken: number) => string): Promise<string> {
  for (let taken = 0; ; taken += 1) {
    const path = pathFor(taken);
    try {
      await writeFile(path, '', { flag: 'wx' });
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

export function writeWhole(path: string, data: string | Uint8Array): Promise<void> {
  return replaceWhole(path, (beside) => writeFile(beside, data, { flush: true }));
}

export async function writeAll(root: string, files: readonly ExportFile[]): Promise<void> {
  for (const file of files) {
    const path = join(root, safeRelative(file.path));
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, file.data);
  }
}

interface StagedFiles {
  root: string;
  dispose: () => Promise<void>;
}

/** Writes files into a temporary folder of their own. */
export async function stageFiles(files: readonly ExportFile[]): Promise<StagedFiles> {
  const root = await makeWorkFolder('export');
  // A cancelled job may still write a file while the folder goes.
  const dispose = () => rm(root, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
  try {
    await writeAll(root, files);
  } catch (error) {
    await dispose();
    throw error;
  }
  return { root, dispose };
}
