import {
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { getPath, isPackaged } from '../paths';

/** What a new window shows until it is told its page. */
export const BLANK_PAGE = 'blank.html';

const ORPHAN_MS = 3000;

const TRACES = /^(Sessions|History|Favicons|Web Data|ukm_db|segmentation_platform)/;

/** What versions of the browser call the dictionary that they would else fetch from the network. */
const dictionaryNames = ['en-US-10-1.bdic', 'en-US-10-2.bdic'];

/** Any formatter knows the default locale; this one loads the least, 30 ms less than that of dates. */
const writesEnglish = new Intl.PluralRules().resolvedOptions().locale.startsWith('en');

type Settings = Record<string, Record<string, unknown>>;

const preferences: Settings = {
  autofill: { profile_enabled: false, credit_card_enabled: false },
  browser: { custom_chrome_frame: false, enable_spellchecking: true },
  default_search_provider: { context_menu_access_allowed: false },
  history: { saving_disabled: true },
  // With this, text fields offer no import of passwords.
  password_manager: { password_manager_blocklist: ['*'] },
  printing: { enabled: false },
  profile: { exit_type: 'Normal', password_manager_enabled: false },
  spellcheck: { dictionaries: writesEnglish ? ['en-US'] : [], use_spelling_service: false },
  translate: { enabled: false },
  // WebRTC passes no interceptor. This leaves it only TCP, which fails at the host resolver.
  webrtc: { ip_handling_policy: 'disable_non_proxied_udp' },
};

/** Otherwise the browser has an icon of its own in the tray. Now it ends with its last window, as the application does. */
const localState: Settings = { background_mode: { enabled: false } };

/** Makes the browser's profile folder fit to start from, whatever an earlier run left in it. */
export async function prepareProfile(profile: string): Promise<void> {
  await endOrphan(profile);
  for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie'])
    rmSync(join(profile, name), { force: true });
  writeFileSync(join(profile, BLANK_PAGE), '<!doctype html><title></title>');
  offerDictionary(join(profile, 'Dictionaries'));
  mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 });
  change(join(profile, 'Local State'), localState);
  change(join(profile, 'Default/Preferences'), preferences, { credentials_enable_service: false });
  keepNoSessions(profile);
  keepNoMetrics(profile);
}

/**
 * Every start of the browser, which each new window is, would leave a file of 4 MB with counts for its maker. Files
 * in the place of their folders prevent it, but a running browser removes them after a while.
 */
export function keepNoMetrics(profile: string): void {
  for (const name of ['BrowserMetrics', 'DeferredBrowserMetrics']) {
    rmSync(join(profile, name), { recursive: true, force: true });
    writeFileSync(join(profile, name), '');
  }
}

/**
 * Session files hold titles, addresses and what was typed into fields. No setting turns them off, but a file in
 * the place of their folder does. A profile that still has the folder is from before history was off, too.
 */
function keepNoSessions(profile: string): void {
  const sessions = join(profile, 'Default/Sessions');
  if (statSync(sessions, { throwIfNoEntry: false })?.isDirectory())
    for (const folder of [profile, join(profile, 'Default')])
      for (const name of readdirSync(folder).filter((name) => TRACES.test(name)))
        rmSync(join(folder, name), { recursive: true, force: true });
  writeFileSync(sessions, '');
}

function offerDictionary(folder: string): void {
  const resources = isPackaged ? getPath('resources') : join(getPath('app'), 'build');
  mkdirSync(folder, { recursive: true });
  for (const name of dictionaryNames) {
    rmSync(join(folder, name), { force: true });
    symlinkSync(join(resources, 'dictionary/en-US.bdic'), join(folder, name));
  }
}

function change(path: string, groups: Settings, single: Record<string, unknown> = {}): void {
  const stored = readSettings(path);
  for (const [group, values] of Object.entries(groups)) stored[group] = { ...stored[group], ...values };
  writeFileSync(path, JSON.stringify({ ...stored, ...single }));
}

function readSettings(path: string): Settings {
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
    // The browser writes its command line anew, with blanks between the arguments.
    const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ');
    return command.includes(`--user-data-dir=${profile} `);
  } catch {
    return false;
  }
}
