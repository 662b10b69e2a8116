import { spawnSync } from 'node:child_process';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { Desktop } from '../../../test/e2e/desktop';

let desktop: Desktop;

beforeAll(async () => {
  desktop = await Desktop.start();
  // The keyring keeps its files there too.
  desktop.env.XDG_DATA_HOME = desktop.folder;
});

/** The storage as a new run of the application finds it. */
async function newRun(account: string, bus = 'unix:path=/nowhere') {
  process.env.XDG_DATA_HOME = join(desktop.folder, account);
  process.env.DBUS_SESSION_BUS_ADDRESS = bus;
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

  const { DBUS_SESSION_BUS_ADDRESS: bus } = desktop.env;
  const keyring = ['--unlock', '--components=secrets'];
  spawnSync('gnome-keyring-daemon', keyring, { input: 'login', env: desktop.env });
  const kept = (await newRun('ada', bus)).encryptString('token');
  expect(kept[0]).not.toBe(secret[0]);
  const later = await newRun('ada', bus);
  expect([later.decryptString(secret), later.decryptString(kept)]).toEqual(['pässword', 'token']);
});
