import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { EXPORT_FORMATS } from '@shared/export/options';
import type { AxeResults } from 'axe-core';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

let desktop: Desktop;
let page: Page;
let editor: string;

beforeAll(async () => {
  desktop = await Desktop.start();
  page = await App.start(desktop).page();
  await page.getByRole('button', { name: 'Explore a sample guide' }).click();
  await page.waitForURL(/#\/guide\//);
  await page.evaluate(async () => {
    await api.settings.update({ ai: { provider: 'compatible', model: 'small' } });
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

test('every button of a step shows that it has the focus', async () => {
  // The ring shows only to people who use the keyboard.
  await page.keyboard.press('Tab');
  const buttons = page.getByRole('article').first().getByRole('button');
  const names = await buttons.evaluateAll((buttons) =>
    buttons
      .filter((button) => {
        const before = getComputedStyle(button).boxShadow;
        button.focus();
        return getComputedStyle(button).boxShadow === before;
      })
      .map((button) => button.ariaLabel ?? button.textContent),
  );
  expect(await buttons.count()).toBeGreaterThan(2);
  expect(names).toEqual([]);
});

test.each([
  ['light', 1280, 820],
  ['dark', 900, 600],
] as const)(
  'every page can be read and used by all, with the %s theme at %i × %i',
  { timeout: 360_000 },
  async (theme, width, height) => {
    await desktop.toWindow('Dovra', 'windowsize', String(width), String(height));
    await page.waitForFunction((width) => innerWidth === width, width);
    await page.evaluate((theme) => api.settings.update({ general: { theme } }), theme);
    await page.locator(`[data-theme="${theme}"]`).waitFor();
    const found: Record<string, string[]> = {};
    const check = async (name: string) => {
      const wrong = await faults();
      if (wrong.length > 0) found[name] = wrong;
      await page.screenshot({ path: `out/e2e/${theme}-${width}/${name}.png` });
    };
    const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
    /** Opens a dialog with a button, or with an entry of that button's menu. */
    const visit = async (button: string, entry?: string, inside?: () => Promise<void>) => {
      await press(button);
      if (entry) await page.getByRole('menuitem', { name: entry }).click();
      const dialog = page.getByRole('dialog');
      await dialog.waitFor();
      await check(`${new URL(page.url()).hash === editor ? 'editor' : 'library'} ${entry ?? button}`);
      await inside?.();
      await dialog.press('Escape');
      await dialog.waitFor({ state: 'detached' });
    };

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
    for (const button of [
      'Approval: No approval',
      'Improve guide',
      'Check this guide',
      'Find and replace (Ctrl+H)',
      'Version history',
      'Guide settings',
      'Capture steps',
    ])
      await visit(button);
    for (const entry of ['Write step titles', 'Write the introduction', 'Translate guide'])
      await visit('More AI tools', entry);
    await visit('Export', undefined, async () => {
      for (const { label } of EXPORT_FORMATS.toReversed()) {
        await page.getByRole('radio', { name: label }).first().check({ force: true });
        await check(`export ${label}`);
        if (label !== 'Images') continue;
        await page
          .getByRole('button', { name: /^Enlarge/ })
          .first()
          .click();
        await page
          .getByAltText('Enlarged export screenshot')
          .evaluate((image: HTMLImageElement) => image.decode());
        await check('export enlarged picture');
        await press('Close image');
      }
      await press('Customize design and document info…');
      await page.getByRole('tab').first().waitFor();
      for (const tab of await page.getByRole('tab').all()) {
        await tab.click();
        await check(`studio ${await tab.innerText()}`);
      }
      await page.keyboard.press('Escape');
      await expect.poll(() => page.getByRole('dialog').count()).toBe(1);
    });
    await visit('Record a video');
    await press('All guides');
    await page.getByLabel('Select all guides').check();
    await check('library');
    for (const button of ['Move to folder', 'Tags', 'Export', 'Website', 'Delete']) await visit(button);
    await page.getByRole('treeitem', { name: 'Office' }).hover();
    await press('Folder actions');
    await check('folder menu');
    await page.keyboard.press('Escape');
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
    await page.getByRole('tab').first().waitFor();
    for (const section of await page.getByRole('tab').all()) {
      const name = await section.innerText();
      await section.click();
      // Some sections are loaded only now, and until then the one before still shows.
      await page.getByRole('tabpanel', { name, exact: true }).getByRole('heading', { level: 1 }).waitFor();
      await check(name);
    }
    expect(found).toEqual({});
  },
);
