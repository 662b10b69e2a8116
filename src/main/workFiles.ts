import { spawn } from 'node:child_process';
import { createHash, randomUUID } from 'node:crypto';
import { mkdirSync, readdirSync, symlinkSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { getEnvironmentData, setEnvironmentData } from 'node:worker_threads';

/** Under this key, all threads find the folder with a link to each file that is being written beside its target. */
const UNFINISHED = 'dovra-unfinished';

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

/** Has the next start remove `path`, unless this run comes to call the returned function. */
export function noteUnfinished(path: string): () => Promise<void> {
  const link = join(String(getEnvironmentData(UNFINISHED)), randomUUID());
  try {
    symlinkSync(path, link);
  } catch {
    // A full disk at home is no reason to refuse a file on another one.
  }
  return () => rm(link, { force: true }).catch(() => {});
}

/** Removes the file or folder behind each link, then the link. A drive that is not there may come back with its file. */
const REMOVE_UNFINISHED = `for link do
  { file=$(readlink "$link") && rm -rf "$file" && [ -d "\${file%/*}" ] && rm "$link"; } &
done`;

/** Removes what a run on this user-data folder left that was cut off. No other one may be running. */
export async function removeLeftWork(userData: string): Promise<void> {
  owner = createHash('sha256').update(userData).digest('hex').slice(0, 8);
  const left = new RegExp(`^dovra-[a-z]+-${owner}-[\\da-f-]{27}(?:\\.\\w+)?$`);
  const unfinished = join(userData, 'unfinished');
  mkdirSync(unfinished, { recursive: true });
  setEnvironmentData(UNFINISHED, unfinished);
  // Listed at once: this run's own files get the same names.
  const names = readdirSync(tmpdir()).filter((name) => left.test(name));
  const links = readdirSync(unfinished).map((name) => join(unfinished, name));
  // A process of its own: on a network drive that is down it never ends, and would keep this one from ending.
  if (links.length > 0)
    spawn('sh', ['-c', REMOVE_UNFINISHED, 'sh', ...links], { detached: true, stdio: 'ignore' }).unref();
  for (const name of names) await rm(join(tmpdir(), name), { recursive: true, force: true });
}
