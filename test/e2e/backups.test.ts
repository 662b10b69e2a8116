import { readdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { eventually } from '../support/eventually';
import { App } from './app';
import { Desktop } from './desktop';

/** The titles in the library, and whether the picture of their only step shows. */
const library = (page: Page) =>
  page.evaluate(async () => {
    const guides = await api.guides.list();
    const pictures = guides.map(async ({ id }) => {
      const [step] = await api.steps.list(id);
      const { ok } = await fetch(`vl-img://${id}/${step?.imagePath}`);
      return ok;
    });
    return [...guides.map(({ title }) => title), ...(await Promise.all(pictures))];
  });

/** A guide whose only step has a picture. */
async function makePrinterGuide(page: Page): Promise<string> {
  const picture = await sharp({ create: { width: 40, height: 30, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  return page.evaluate(
    async (bytes) => {
      const { id } = await api.guides.create({ title: 'Printer' });
      await api.steps.addImages(id, [new Uint8Array(bytes)], null);
      return id;
    },
    [...picture],
  );
}

test('a backup brings the library back, by choice and after damage', async () => {
  const desktop = await Desktop.start();
  const app = App.start(desktop);
  const { userData } = app;
  let page = await app.page();
  const guide = await makePrinterGuide(page);
  const rename = (title: string) =>
    page.evaluate(async ([id, next]) => api.guides.update(id!, { title: next }), [guide, title]);

  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('tab', { name: 'Backups' }).click();
  await page.getByText('No backups yet. Next one in a few minutes.').waitFor();
  await page.getByRole('button', { name: 'Back up now' }).click();
  await page.getByText('Backed up 1 guide').waitFor();
  await rename('Changed since');

  await page.getByRole('button', { name: 'Restore guides…' }).click();
  await page.getByRole('button', { name: 'Restore 1 guide' }).click();
  await page.getByText('Restored 1 guide').waitFor();
  expect(await library(page)).toEqual(['Printer', 'Changed since', true, true]);

  await page.getByRole('button', { name: 'Restore everything…' }).click();
  await page.getByRole('button', { name: 'Restore and restart' }).click();
  await app.ended;
  page = await app.page();
  expect(await library(page)).toEqual(['Printer', true]);

  await page.close();
  await expect.poll(() => app.processes()).toEqual([]);
  const damaged = Buffer.alloc(5000, 'damage');
  writeFileSync(join(userData, 'data/dovra.db'), damaged);
  const recovered = App.start(desktop, { env: { VANTORELLE_NO_RELAUNCH: '1' } });
  await desktop.answer('Your library file is damaged', 'Restore my newest backup');
  page = await recovered.page();
  await desktop.answer('it was restored from your newest backup', 'OK');
  expect(await library(page)).toEqual(['Printer', true]);
  expect(readFileSync(join(userData, 'data-before-restore/dovra.db'))).toEqual(damaged);

  await rename('Mine');
  await page.evaluate(async () => {
    const [backup] = (await api.backups.status()).backups;
    // The page may be gone before the answer comes.
    void api.backups.restoreLibrary(backup!.path);
  });
  expect(await recovered.ended).toBe(0);
  const [backup] = readdirSync(join(userData, 'Backups'));
  writeFileSync(join(userData, 'Backups', backup!), 'damage');
  const kept = App.start(desktop);
  page = await kept.page();
  await desktop.answer('The backup couldn’t be restored', 'OK');
  expect(await library(page)).toEqual(['Mine', true]);
});

test('a crash leaves nothing of the files that were being written, once the application has started again', async () => {
  const desktop = await Desktop.start();
  const shared = join(desktop.folder, 'shared');
  const options = { env: { VANTORELLE_EXPORT_DIR: shared } };
  const app = App.start(desktop, options);
  const page = await app.page();
  const guide = await makePrinterGuide(page);
  const [step] = await page.evaluate((id) => api.steps.list(id), guide);
  // Takes long enough to write.
  truncateSync(join(app.userData, 'data/guides', guide, step!.imagePath!), 400 * 2 ** 20);
  await page.evaluate((guide) => {
    void api.transfer.share([guide]);
    void api.backups.create();
  }, guide);
  const folders = [shared, join(app.userData, 'Backups')];
  const unfinished = () =>
    folders.map((folder) => readdirSync(folder).filter((name) => name.endsWith('.tmp')).length);
  await eventually(() => expect(unfinished()).toEqual([1, 1]), 5);
  app.kill();
  await app.ended;

  await App.start(desktop, options).page();
  await expect.poll(unfinished).toEqual([0, 0]);
  await expect.poll(() => readdirSync(app.userData)).not.toContain('backup-in-progress');
});
