import { expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';

test('the window’s keys serve the application and never the browser beneath it', async () => {
  const desktop = await Desktop.start();
  const app = App.start(desktop);
  const page = await app.page();
  await page.evaluate(async () => {
    for (const title of ['Laptops', 'Guide to expenses']) await api.guides.create({ title });
  });
  await expect.poll(() => desktop.windows()).toEqual(['Dovra']);
  await desktop.waitForFocus('Dovra');

  // The palette lists what was there when it opened.
  const search = async () => {
    await desktop.press('Escape', 'ctrl+k');
    await desktop.type('guide');
    await expect.poll(() => page.getByRole('combobox').inputValue()).toBe('guide');
    const [results] = await page.getByRole('listbox', { name: 'Commands' }).allInnerTexts();
    return results?.split('\n');
  };
  await expect
    .poll(search)
    .toEqual([
      'Open guide',
      'Guide to expenses',
      'General',
      'New guide',
      'Go to all guides',
      'Find and replace in all guides',
      'Open guide',
      'Laptops',
    ]);

  await desktop.press('ctrl+h', 'ctrl+e', 'ctrl+d', 'ctrl+o', 'ctrl+n', 'ctrl+t', 'ctrl+p');
  await desktop.type('s');
  await expect.poll(() => page.getByRole('combobox').inputValue()).toBe('guides');
  expect(await desktop.windows()).toEqual(['Dovra']);
  await desktop.screenshot('command-palette');

  await desktop.press('ctrl+shift+f');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  const field = page.getByLabel('Search everything');
  await expect.poll(() => field.evaluate((input) => input === document.activeElement)).toBe(true);

  await page.evaluate(() => api.settings.update({ general: { theme: 'dark' } }));
  await expect.poll(() => page.evaluate(() => document.documentElement.dataset.theme)).toBe('dark');
});
