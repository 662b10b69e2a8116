import { spawnSync } from 'node:child_process';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { Desktop } from '../../../test/e2e/desktop';

let desktop: Desktop;

beforeAll(async () => {
  desktop = await Desktop.start();
});

/** The storage as a new run of the application finds it. */
async function newRun(account: string) {
  process.env.XDG_DATA_HOME = join(desktop.folder, account);
  vi.resetModules();
  const { openSafeStorage, safeStorage } = await import('./safeStorage');
  await openSafeStorage();
  return safeStorage;
}

test('secrets outlast a run, are of no use to another account, and move into a keyring that appears', async () => {
  const first = await newRun('ada');
  const secret = first.encryptString('pässword');
  expect(Buffer.from(secret).includes('pässword')).toBe(false);
  const [file = ''] = readdirSync(join(desktop.folder, 'ada/dovra'));
  expect(statSync(join(desktop.folder, 'ada/dovra', file)).mode & 0o777).toBe(0o600);

  expect((await newRun('ada')).decryptString(secret)).toBe('pässword');
  const other = await newRun('bob');
  expect(() => other.decryptString(secret)).toThrow();
  secret[secret.length - 1]! ^= 1;
  expect(() => first.decryptString(secret)).toThrow();
  secret[secret.length - 1]! ^= 1;

  const keyring = ['--unlock', '--replace', '--components=secrets'];
  spawnSync('gnome-keyring-daemon', keyring, { input: 'login', env: { ...process.env } });
  const kept = (await newRun('ada')).encryptString('token');
  expect(kept[0]).not.toBe(secret[0]);
  const later = await newRun('ada');
  expect([later.decryptString(secret), later.decryptString(kept)]).toEqual(['pässword', 'token']);
  const elsewhere = await newRun('bob');
  expect(elsewhere.decryptString(kept)).toBe('token');
});
