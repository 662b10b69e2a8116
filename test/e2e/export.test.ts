import { execFileSync } from 'node:child_process';
import { copyFileSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';
import { mustStayRoot } from './ordinaryUser';

const kept = fileURLToPath(new URL('../../out/e2e/', import.meta.url));

/** Where the other program's window stands, and what is clicked in it. */
const WINDOW = ['--posx=500', '--posy=300', '--width=600', '--height=300'];
const CLICKS = { name: { x: 850, y: 338 }, contact: { x: 850, y: 378 }, save: { x: 1050, y: 598 } };

let desktop: Desktop;
let app: App;
let page: Page;

beforeAll(async () => {
  desktop = await Desktop.start({ ordinaryUser: true });
  app = App.start(desktop, { env: { HOME: desktop.folder } });
  page = await app.page();
});

test.skipIf(mustStayRoot())('an ordinary user’s pages are sandboxed and fill their window', async () => {
  const about = (pid: number, file: string) => readFileSync(`/proc/${pid}/${file}`, 'utf8');
  await expect
    .poll(() => {
      const renderers = app.processes().filter((pid) => about(pid, 'cmdline').includes('--type=renderer'));
      // Not root, and in a process namespace of their own.
      return new Set(
        renderers.map((pid) => /^Uid:\s+[1-9].*^NSpid:\s+\d+\t\d+/ms.test(about(pid, 'status'))),
      );
    })
    .toEqual(new Set([true]));
  await expect.poll(() => desktop.windows()).toContain('Dovra');
  // A warning of the browser would take its part of the height.
  await expect.poll(() => page.evaluate(() => innerHeight)).toBe(820);
  await desktop.screenshot('ordinary-user');
});

test('from an empty library to a PDF of what was done in another program', async () => {
  await page.getByRole('button', { name: 'New guide' }).first().click();
  const title = page.getByRole('textbox', { name: 'Guide title' });
  await title.fill('Add a customer');
  await title.press('Enter');

  const fields = ['--field=Customer name', '', '--field=Contact', ''];
  desktop.program('yad', '--form', '--title=Customers', ...WINDOW, ...fields, '--button=Save file:0');
  await expect.poll(() => app.labelAt(CLICKS.save)).toBe('Save file');

  await page.getByRole('button', { name: 'Capture steps' }).first().click();
  await page.getByRole('button', { name: 'Start capturing' }).click();
  await expect.poll(() => app.overlay('control')).toBeDefined();
  const bar = app.overlay('control')!;
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await expect.poll(() => desktop.focusedWindow()).toBe('Customers');
  for (const [at, place] of Object.values(CLICKS).entries()) {
    await desktop.click(place);
    await bar.getByText(`${at + 1} step`).waitFor();
  }
  await bar.getByRole('button', { name: 'Finish' }).click();

  const first = page.getByRole('textbox', { name: 'Step 1 title' });
  await first.waitFor();
  await first.fill('Enter the name of the customer');
  await first.press('Tab');
  const card = page.getByRole('article', { name: 'Step 3', exact: true });
  await card.getByRole('button', { name: 'Step actions' }).click();
  await page.getByRole('menuitem', { name: 'Add warning callout' }).click();
  await card.getByRole('textbox', { name: 'Callout text' }).fill('Saving cannot be undone.');

  await page.getByRole('button', { name: 'Export', exact: true }).click();
  const dialog = page.getByRole('dialog', { name: 'Export guide' });
  await dialog.getByRole('img', { name: 'Page 1 of ' }).locator('canvas').waitFor();
  await dialog.getByRole('button', { name: 'Export PDF' }).click();
  await desktop.confirmFileDialog('Export PDF');
  const finished = dialog.getByText('Exported to ');
  await finished.waitFor();
  await desktop.screenshot('export-dialog');
  const path = join(desktop.folder, 'Add a customer.pdf');
  expect(await finished.innerText()).toBe(`Exported to ${path}`);
  copyFileSync(path, join(kept, 'export.pdf'));

  const pages = execFileSync('pdftotext', ['-layout', path, '-'], { encoding: 'utf8' }).split('\f');
  expect(pages[0]).toMatch(/Add a customer\s+\S+ · 3 steps/);
  expect(pages[1]).toMatch(/1 +Enter the name of the customer +2\n/);
  expect(pages.slice(2).join()).toMatch(/3 +Click "Save file".*Warning\s+Saving cannot be undone\./s);
  const data = execFileSync('pdftohtml', ['-xml', '-i', '-stdout', path], { encoding: 'utf8' });
  const outline = [...data.matchAll(/<item page="(\d+)">(.*)<\/item>/g)];
  expect(outline.map(([, at, heading]) => [heading!.replaceAll('&#34;', '"'), at])).toEqual([
    ['Table of contents', '2'],
    ['Enter the name of the customer', '3'],
    ['Click "Contact"', '3'],
    // Its click closed the window.
    ['Click "Save file"', '4'],
  ]);
  const pictures = execFileSync('pdfimages', ['-list', path], { encoding: 'utf8' });
  expect(pictures.match(/^ +\d+ +\d+ image/gm)).toHaveLength(3);
}, 120_000);
