import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { AxeResults } from 'axe-core';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

let page: Page;
let editor: string;

beforeAll(async () => {
  const desktop = await Desktop.start();
  page = await (await App.start(desktop)).page();
  await page.getByRole('button', { name: 'Explore a sample guide' }).click();
  await page.waitForURL(/#\/guide\//);
  await page.evaluate(async () => {
    const parent = await api.folders.create({ title: 'Office', parentId: null });
    await api.folders.create({ title: 'Printers', parentId: parent.id });
  });
  editor = new URL(page.url()).hash;
  // Half-faded text would count as too pale.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.evaluate(axe);
});

/** What is wrong on the window as it shows now. */
async function faults(): Promise<string[]> {
  const { violations } = await page.evaluate(() =>
    (window as unknown as { axe: { run(): Promise<AxeResults> } }).axe.run(),
  );
  return violations.map(({ help, nodes }) => `${help}: ${nodes.map(({ target }) => target).join(', ')}`);
}

test.each(['light', 'dark'] as const)(
  'every page can be read and used by all, with the %s theme',
  async (theme) => {
    await page.evaluate((theme) => api.settings.update({ general: { theme } }), theme);
    await page.locator(`[data-theme="${theme}"]`).waitFor();
    const found: Record<string, string[]> = {};
    const check = async (name: string) => {
      const wrong = await faults();
      if (wrong.length > 0) found[name] = wrong;
    };
    const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();

    await page.evaluate((hash) => {
      location.hash = hash;
    }, editor);
    await page.getByRole('article').first().waitFor();
    await check('editor');
    await press('Edit');
    await page.getByRole('complementary', { name: 'Properties' }).waitFor();
    for (const tool of ['Callout', 'Select']) {
      await press(tool);
      await check(`image editor: ${tool}`);
    }
    await press('Done');
    await press('All guides');
    await page.getByLabel('Select all guides').check();
    await check('library');
    for (const dialog of ['Move to folder', 'Tags', 'Delete']) {
      await press(dialog);
      await page.getByRole('dialog').waitFor();
      await check(dialog);
      await page.keyboard.press('Escape');
    }
    await page.keyboard.press('Control+k');
    await check('palette');
    await page.keyboard.type('shortcuts');
    await page.keyboard.press('Enter');
    await page.getByRole('dialog', { name: 'Keyboard shortcuts' }).waitFor();
    await check('shortcuts');
    await page.keyboard.press('Escape');

    await press('Search');
    await page.getByLabel('Search everything').fill('click');
    await page.getByRole('region', { name: /^Steps in/ }).waitFor();
    await check('search');

    await press('Settings');
    for (const section of await page.getByRole('tab').all()) {
      await section.click();
      // Some sections are loaded only now.
      await page.getByRole('heading', { level: 1 }).waitFor();
      await check(await section.innerText());
    }
    expect(found).toEqual({});
  },
);
