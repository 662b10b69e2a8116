import { createHash, randomUUID } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Begins the random part of every name, so that a later run knows the files of this one. */
let owner = randomUUID().slice(0, 8);

/** A new path in the temporary folder, for what must not outlive the run. */
export function workPath(kind: string, extension = ''): string {
  return join(tmpdir(), `dovra-${kind}-${owner}${randomUUID().slice(8)}${extension}`);
}

/** A folder that only this user can read: guides pass through it unencrypted. */
export async function makeWorkFolder(kind: string): Promise<string> {
  const folder = workPath(kind);
  await mkdir(folder, { mode: 0o700 });
  return folder;
}

/** Removes what a run on this user-data folder left that was cut off. No other one may be running. */
export async function removeLeftWork(userData: string): Promise<void> {
  owner = createHash('sha256').update(userData).digest('hex').slice(0, 8);
  const left = new RegExp(`^dovra-[a-z]+-${owner}-[\\da-f-]{27}(?:\\.\\w+)?$`);
  // Listed at once: this run's own files get the same names.
  const names = readdirSync(tmpdir()).filter((name) => left.test(name));
  for (const name of names) await rm(join(tmpdir(), name), { recursive: true, force: true });
}
