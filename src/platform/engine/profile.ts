import { mkdirSync, readFileSync, readlinkSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { getPath, isPackaged } from '../paths';

/** What a new window shows until it is told its page. */
export const BLANK_PAGE = 'blank.html';

const ORPHAN_MS = 3000;

/** What versions of the browser call the dictionary that they would else fetch from the network. */
const dictionaryNames = ['en-US-10-1.bdic', 'en-US-10-2.bdic'];

const writesEnglish = Intl.DateTimeFormat().resolvedOptions().locale.startsWith('en');

const preferences: Record<string, Record<string, unknown>> = {
  browser: { custom_chrome_frame: false, enable_spellchecking: true },
  credentials: { enable_service: false },
  profile: { exit_type: 'Normal', password_manager_enabled: false },
  spellcheck: { dictionaries: writesEnglish ? ['en-US'] : [] },
  translate: { enabled: false },
};

/** Makes the browser's profile folder fit to start from, whatever an earlier run left in it. */
export async function prepareProfile(profile: string): Promise<void> {
  await endOrphan(profile);
  for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie'])
    rmSync(join(profile, name), { force: true });
  writeFileSync(join(profile, BLANK_PAGE), '<!doctype html><title></title>');
  offerDictionary(join(profile, 'Dictionaries'));
  const folder = join(profile, 'Default');
  const path = join(folder, 'Preferences');
  const stored = readPreferences(path);
  for (const [group, values] of Object.entries(preferences)) stored[group] = { ...stored[group], ...values };
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(path, JSON.stringify(stored));
}

function offerDictionary(folder: string): void {
  const resources = isPackaged ? getPath('resources') : join(getPath('app'), 'build');
  mkdirSync(folder, { recursive: true });
  for (const name of dictionaryNames) {
    rmSync(join(folder, name), { force: true });
    symlinkSync(join(resources, 'dictionary/en-US.bdic'), join(folder, name));
  }
}

function readPreferences(path: string): typeof preferences {
  try {
    return JSON.parse(readFileSync(path, 'utf8'));
  } catch {
    return {};
  }
}

/** A browser whose application was killed ends by itself, but may need a moment for it. */
async function endOrphan(profile: string): Promise<void> {
  const pid = ownerOf(profile);
  if (!pid) return;
  for (let waited = 0; waited < ORPHAN_MS; waited += 50) {
    if (!usesProfile(pid, profile)) return;
    await sleep(50);
  }
  process.kill(pid, 'SIGKILL');
}

function ownerOf(profile: string): number {
  try {
    return Number(readlinkSync(join(profile, 'SingletonLock')).split('-').pop());
  } catch {
    return 0;
  }
}

function usesProfile(pid: number, profile: string): boolean {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(`--user-data-dir=${profile}\0`);
  } catch {
    return false;
  }
}
