import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startSessionBus, startVirtualDisplay } from '../../../scripts/lib/session.mjs';
import { dialog } from './dialog';

const run = promisify(execFile);
const folder = mkdtempSync(join(tmpdir(), 'dovra-dialog-'));
const stops: (() => unknown)[] = [() => rmSync(folder, { recursive: true })];

beforeAll(async () => {
  const display = await startVirtualDisplay();
  const bus = await startSessionBus(display.display);
  Object.assign(process.env, { DISPLAY: display.display, DBUS_SESSION_BUS_ADDRESS: bus.address });
  stops.push(bus.stop, display.stop);
});

afterAll(async () => {
  for (const stop of stops) await stop();
});

/** Waits for the window, then presses keys as the person would. */
async function answer(title: string, ...keys: string[]): Promise<void> {
  await vi.waitFor(
    async () => {
      const { stdout } = await run('xdotool', ['getwindowfocus', 'getwindowname']);
      expect(stdout.trim()).toBe(title);
    },
    { timeout: 10_000 },
  );
  for (const key of keys) await run('xdotool', ['key', key]);
}

/** A file dialog needs a moment to read a folder, and shows no sign of when it has. */
async function pressUntil(answered: Promise<unknown>, ...keys: string[]): Promise<void> {
  const done = answered.then(() => true);
  while (!(await Promise.race([done, setTimeout(300)])))
    for (const key of keys) await run('xdotool', ['key', key]);
}

test.each([
  [['Return'], 0],
  [['Tab', 'Return'], 1],
  [['Escape'], 2],
])('a message box answers the chosen button, and its last one when closed: %s', async (keys, expected) => {
  const box = dialog.showMessageBox(null, {
    type: 'error',
    title: 'Dovra & <co>',
    message: 'C:\\new <b>folder</b> & more',
    detail: `A long explanation of what happened. `.repeat(6) + '/long'.repeat(40),
    buttons: ['Restore my newest backup', 'Start a new library', 'Quit'],
  });
  await answer('Dovra & <co>', ...keys);
  expect(await box).toBe(expected);
});

test('files are chosen by filter, with any name', async () => {
  const odd = 'a "new"\nline é % \\.PNG';
  for (const name of [odd, 'b.png', 'c.txt']) writeFileSync(join(folder, name), '');
  const files = dialog.showOpenDialog(null, {
    title: 'Choose images',
    defaultPath: folder,
    multiple: true,
    filters: [{ name: 'Images', extensions: ['png', 'jpg'] }],
  });
  await answer('Choose images', 'ctrl+l');
  await run('xdotool', ['type', '--delay', '30', `${folder}/`]);
  await answer('Choose images', 'Return');
  await pressUntil(files, 'ctrl+a', 'Return');
  expect(await files).toEqual([join(folder, odd), join(folder, 'b.png')]);
});

test('a saved file gets the extension of its filter, and replaces another only with consent', async () => {
  const options = {
    title: 'Save image',
    defaultPath: join(folder, 'Screenshot.png'),
    filters: [{ name: 'PNG image', extensions: ['png'] }],
  };
  const fresh = dialog.showSaveDialog(null, options);
  await answer('Save image', 'Return');
  expect(await fresh).toBe(options.defaultPath);

  const refused = dialog.showSaveDialog(null, options);
  await answer('Save image', 'ctrl+a', 'b', 'Return');
  await answer('Replace file', 'Escape');
  await answer('Save image', 'Escape');
  expect(await refused).toBeNull();

  const agreed = dialog.showSaveDialog(null, options);
  await answer('Save image', 'ctrl+a', 'b', 'Return');
  await answer('Replace file', 'Return');
  expect(await agreed).toBe(join(folder, 'b.png'));
});

test('a folder is chosen, first the one given', async () => {
  const chosen = dialog.showOpenDialog(null, {
    title: 'Choose a folder',
    directory: true,
    defaultPath: join(folder, 'no longer there'),
  });
  await answer('Choose a folder');
  await pressUntil(chosen, 'Return');
  expect(await chosen).toEqual([folder]);
});
