import { mkdirSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { beforeAll, expect, test } from 'vitest';
import { ANSWER_MS, Desktop } from '../../../test/e2e/desktop';
import { eventually } from '../../../test/support/eventually';
import { findElements } from '../capture/programs/findElements';
import { centerOf } from '../capture/rects';
import { dialog } from './dialog';

let desktop: Desktop;
let folder: string;

beforeAll(async () => {
  desktop = await Desktop.start();
  folder = desktop.folder;
});

/** Waits for the window, then presses keys as the person would. */
async function answer(title: string, ...keys: string[]): Promise<void> {
  await expect.poll(() => desktop.focusedWindow()).toBe(title);
  for (const key of keys) await desktop.press(key);
}

test.each([
  [['Return'], 0],
  [['Tab', 'Return'], 1],
  [['Escape'], 2],
])('a message box answers the chosen button, and its last one when closed: %s', async (keys, expected) => {
  const title = 'Dovra & <co>';
  const box = dialog.showMessageBox(null, {
    type: 'error',
    title,
    message: 'C:\\new <b>folder</b> & more',
    detail: `A long explanation of what happened. `.repeat(6) + '/long'.repeat(40),
    buttons: ['Restore my newest backup', 'Start a new library', 'Quit'],
  });
  await expect.poll(() => desktop.focusedWindow()).toBe(title);
  // Only then does it choose the button that has the keyboard, and nothing tells when it has.
  await setTimeout(500);
  await answer(title, ...keys);
  expect(await box).toBe(expected);
  // The window outlives its program for a moment, and would take the next box's keys.
  await expect.poll(() => desktop.focusedWindow()).not.toBe(title);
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
  const find = async (label: string, type: string) => (await findElements(label, type, 1, ANSWER_MS))[0];
  // The dialog shows the way to the folder that is open.
  const isOpen = async () => (await find(basename(folder), 'Button')) !== undefined;
  await eventually(async () => {
    if (await isOpen()) return;
    // It forgets what is typed while it still reads the folder that it starts in.
    await answer('Choose images', 'ctrl+l', 'ctrl+a');
    await desktop.type(`${folder}/`);
    // The first Return may only close the list of suggestions.
    for (let press = 0; press < 2 && !(await isOpen()); press++) {
      await answer('Choose images', 'Return');
      await setTimeout(500);
    }
    expect(await isOpen()).toBe(true);
  });
  const file = await eventually(async () => (await find('b.png', 'DataItem')) ?? Promise.reject());
  await desktop.click(centerOf(file.bounds));
  await answer('Choose images', 'ctrl+a', 'Return');
  expect(await files).toEqual([join(folder, odd), join(folder, 'b.png')]);
});

test('a saved file gets the extension of its filter, and replaces another only with consent', async () => {
  const save = (name: string) =>
    dialog.showSaveDialog(null, {
      title: 'Save image',
      defaultPath: join(folder, name),
      filters: [{ name: 'PNG image', extensions: ['png'] }],
    });
  const fresh = save('Screenshot.PNG');
  await desktop.confirmFileDialog('Save image');
  expect(await fresh).toBe(join(folder, 'Screenshot.PNG'));

  const refused = save('b');
  await desktop.confirmFileDialog('Save image');
  await answer('Replace file', 'Escape');
  await desktop.confirmFileDialog('Save image', 'Escape');
  expect(await refused).toBeNull();

  const agreed = save('b');
  await desktop.confirmFileDialog('Save image');
  await answer('Replace file', 'Return');
  expect(await agreed).toBe(join(folder, 'b.png'));
});

test('a folder is chosen, first the one given', async () => {
  const chosen = dialog.showOpenDialog(null, {
    title: 'Choose a folder',
    directory: true,
    defaultPath: join(folder, 'no longer there'),
  });
  await desktop.confirmFileDialog('Choose a folder');
  expect(await chosen).toEqual([folder]);
});

test('a folder whose name is not valid UTF-8 is refused with a reason', async () => {
  const parent = join(folder, 'Größe');
  mkdirSync(parent);
  mkdirSync(Buffer.concat([Buffer.from(`${parent}/B`), Buffer.of(0xfc), Buffer.from('cher')]));
  const title = 'Choose a folder';
  const chosen = dialog.showOpenDialog(null, { title, directory: true, defaultPath: parent });
  const outcome = chosen.catch((error) => error.message);
  for (const [label, type] of [
    ['B\uFFFDcher (invalid encoding)', 'DataItem'],
    ['Select', 'Button'],
  ] as const) {
    const control = await eventually(async () => (await findElements(label, type, 1, ANSWER_MS))[0]!.bounds);
    await desktop.click(centerOf(control));
  }
  expect(await outcome).toBe(
    `“B\uFFFDcher” can’t be used, because its name isn’t valid UTF-8. Rename it and try again.`,
  );
});
