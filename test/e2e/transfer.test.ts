import { copyFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { eventually } from '../support/eventually';
import { App } from './app';
import { Desktop } from './desktop';

const FILE = 'Invite a teammate (sample).dovra';

let desktop: Desktop;
let app: App;
let page: Page;
let shared: string;
let dialog: Locator;

beforeAll(async () => {
  desktop = await Desktop.start();
  shared = join(desktop.folder, 'shared');
  app = App.start(desktop, { env: { VANTORELLE_EXPORT_DIR: shared } });
  page = await app.page();
  dialog = page.getByRole('dialog', { name: 'Import guides' });
});

const titles = () =>
  page.evaluate(async () => {
    const guides = await api.guides.list({ sortBy: 'createdAt', sortDir: 'asc' });
    return guides.map(({ title, stepCount }) => `${title}: ${stepCount}`);
  });

/** Drags the shared file out of another program's window and lets it go over the library. */
async function dropFile(): Promise<void> {
  desktop.program('yad', '--file', '--title=Files', `--filename=${shared}/`, '--geometry=600x300+0+0');
  await expect.poll(() => desktop.focusedWindow()).toBe('Files');
  // The dialog lists the file only once it has read the folder.
  await expect.poll(() => app.labelAt({ x: 250, y: 105 })).toBe(FILE);
  await desktop.xdotool('mousedown', '1', 'mousemove', '300', '300');
  const welcome = page.getByText('Drop guide files, documents or recordings to import them');
  await eventually(async () => {
    // Moves from before the drag had begun are lost.
    await desktop.xdotool('mousemove', '790', '790', 'mousemove', '800', '800');
    expect(await welcome.isVisible()).toBe(true);
  });
  await desktop.screenshot('drop-guide-file');
  await desktop.drop();
}

test('a guide is shared as a file', async () => {
  await page.getByRole('button', { name: 'Explore a sample guide' }).click();
  await page.waitForURL(/#\/guide\//);
  await page.getByRole('button', { name: 'All guides' }).click();
  await page.getByLabel('Select Invite a teammate (sample)').check();
  await page.getByRole('button', { name: 'Share as file' }).click();
  await page.getByText(`Saved ${FILE}`).waitFor();
  expect(readdirSync(shared)).toEqual([FILE]);
});

test('a second start with a guide file offers to import it, here as a copy', async () => {
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await app.startAgain({ args: [join(shared, FILE)] });
  await dialog.getByText('Already in library').waitFor();
  await desktop.screenshot('import-guides');
  await dialog.getByRole('button', { name: 'Import 1 guide' }).click();
  await page.waitForURL(/#\/guide\//);
  expect(await titles()).toEqual(Array(2).fill('Invite a teammate (sample): 3'));
});

test('a guide file dropped on the window can replace the guide that it came from', async () => {
  await page.getByRole('button', { name: 'All guides' }).click();
  await page.evaluate(async () => {
    for (const { id } of await api.guides.list()) await api.guides.update(id, { title: 'Changed since' });
  });
  await dropFile();
  await dialog.getByRole('radio', { name: 'Replace them' }).check();
  await dialog.getByRole('button', { name: 'Import 1 guide' }).click();
  await page.waitForURL(/#\/guide\//);
  expect((await titles()).sort()).toEqual(['Changed since: 3', 'Invite a teammate (sample): 3']);
});

test('guide files opened one after the other wait for the dialog that is open, and are all offered', async () => {
  const [first, second, third] = ['1', '2', '3'].map((name) => join(desktop.folder, `${name}.dovra`)) as [
    string,
    string,
    string,
  ];
  for (const path of [first, second, third]) copyFileSync(join(shared, FILE), path);
  const before = (await titles()).length;
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  const exporting = page.getByRole('dialog', { name: 'Export guide' });
  await exporting.waitFor();
  await app.startAgain({ args: [first] });
  // The page asks for the files first, and is answered in turn.
  for (let turn = 0; turn < 3; turn++) await titles();
  expect(await exporting.isVisible()).toBe(true);
  await page.keyboard.press('Escape');

  await dialog.getByRole('button', { name: 'Import 1 guide' }).waitFor();
  await app.startAgain({ args: [second] });
  await app.startAgain({ args: [third] });
  await dialog.getByRole('button', { name: 'Import 1 guide' }).click();
  await dialog.getByRole('button', { name: 'Import 2 guides' }).click();
  await dialog.waitFor({ state: 'detached' });
  expect(await titles()).toHaveLength(before + 3);
});

test('a file that nobody picked is not read', async () => {
  const { errors } = await page.evaluate(() => api.transfer.inspect(['/tmp/other.dovra']));
  expect(errors).toEqual([
    {
      file: '/tmp/other.dovra',
      message: 'Choose the file with the Import button, or drop it on the window, first.',
    },
  ]);
});
