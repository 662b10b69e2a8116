import { chmodSync, mkdirSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';

test('the library is private, and the browser’s profile keeps nothing of it', async () => {
  const desktop = await Desktop.start();
  const userData = join(desktop.folder, 'user-data');
  mkdirSync(join(userData, 'data'), { recursive: true });
  chmodSync(join(userData, 'data'), 0o755);
  const app = App.start(desktop);
  const page = await app.page();
  expect(statSync(join(userData, 'data')).mode & 0o777).toBe(0o700);

  await page.getByRole('button', { name: 'New guide' }).first().click();
  const title = page.getByRole('textbox', { name: 'Guide title' });
  await title.fill('Zebratitle');
  await title.press('Enter');
  await expect.poll(() => page.evaluate(() => api.guides.list())).toMatchObject([{ title: 'Zebratitle' }]);
  await page.evaluate(() => {
    location.hash = '/search?q=Zebraterm';
  });
  await page.getByText('Zebraterm').first().waitFor();
  await page.evaluate(async () => api.guides.delete((await api.guides.list()).map(({ id }) => id)));
  await app.quit();

  const profile = join(userData, 'engine');
  const telling = readdirSync(profile, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((path) => /Zebra(title|term)/.test(readFileSync(path, 'latin1').replaceAll('\0', '')));
  expect(telling).toEqual([]);
});
