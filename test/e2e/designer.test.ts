import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';
import { makeGuide } from './guides';

let desktop: Desktop;
let page: Page;

beforeAll(async () => {
  desktop = await Desktop.start();
  page = await App.start(desktop, { env: { VANTORELLE_EXPORT_DIR: desktop.folder } }).page();
});

const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
const field = (name: string) => page.locator(`:is(input, textarea, select)[aria-label="${name}"]`);
const openTab = (name: string) => page.getByRole('tab', { name, exact: true }).click();
const goTo = (route: string) => page.evaluate((route) => location.assign(`#${route}`), route);

async function picture(width: number, height: number) {
  const create = { width, height, channels: 3, background: '#f59e0b' } as const;
  return { name: 'logo.jpg', mimeType: 'image/jpeg', buffer: await sharp({ create }).jpeg().toBuffer() };
}

test('cover elements are added, dragged, nudged and edited', async () => {
  const id = await makeGuide(page, 'Expenses', { title: 'Open reports' }, { title: 'Submit' });
  await goTo(`/guide/${id}`);
  await button('Export').click();
  await button('Customize design and document info…').click();

  await field('Add picture').setInputFiles(await picture(400, 200));
  await field('Picture radius').waitFor();
  await button('Add document table').click();
  await button('Add text').click();
  const paper = (await page.getByRole('group', { name: 'Cover page' }).boundingBox())!;
  const pointAt = (x: number, y: number) =>
    page.mouse.move(paper.x + (paper.width * x) / 100, paper.y + (paper.height * y) / 100, { steps: 3 });
  await pointAt(40, 49);
  await page.mouse.down();
  await pointAt(39.5, 54.2);
  await desktop.screenshot('designer-drag');
  await page.mouse.up();
  const place = async () => [
    await field('Element left').inputValue(),
    await field('Element top').inputValue(),
  ];
  await expect.poll(place).toEqual(['20', '50']);
  await page.keyboard.press('Shift+ArrowRight');
  await expect.poll(place).toEqual(['25', '50']);
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  await expect.poll(place).toEqual(['20', '45']);

  await button('Text: New text').dblclick();
  await page.keyboard.press('Control+a');
  await page.keyboard.type('<img src=x onerror=alert(1)> [[Revision]]');
  await page.locator('.vl-cover').getByText('<img src=x onerror=alert(1)> 1.0').waitFor();

  await page.keyboard.press('Control+a');
  await page.keyboard.type('A title of many words. '.repeat(12));
  const text = page.locator('.vl-cover .el-text > div', { hasText: 'A title of many words.' });
  const overflow = () => text.evaluate((it: HTMLElement) => it.offsetHeight - it.parentElement!.clientHeight);
  await expect.poll(overflow, { message: 'shrinks to its box, as in print' }).toBeLessThanOrEqual(0);
});

test('no key leaves an unsaved design without a question', async () => {
  for (const keys of ['ctrl+shift+f', 'alt+Left', 'alt+F4']) {
    await desktop.press(keys);
    await page.getByRole('dialog', { name: 'Close the designer?' }).waitFor();
    await button('Cancel').click();
    await page.getByText('Unsaved changes').waitFor();
  }
});

test('the changed built-in design is previewed and saved as a copy', async () => {
  const builtIn = await page.evaluate(() => api.designs.list());
  await openTab('Header & footer');
  await field('Footer right text').fill('Page [[Page]] of ');
  await field('Insert placeholder').last().selectOption('Pages');
  await page.getByRole('region', { name: 'Document preview' }).locator('canvas').first().waitFor();
  await desktop.screenshot('designer-bands');
  await openTab('Document info');
  await field('Document number').fill('SOP-7');
  for (const _ of [1, 2]) await button('Add revision').click();
  await button('Remove revision 1').dblclick();
  await button('Remove revision 1').click();
  await button('Use this design').click();
  expect(await page.getByLabel('Design name').inputValue()).toBe('Modern (custom)');
  await page.keyboard.press('Enter');
  await page.getByRole('radio', { name: 'Modern (custom)', checked: true }).waitFor();
  expect((await page.evaluate(() => api.designs.list())).slice(0, -1)).toEqual(builtIn);
});

test('a page chosen in the preview is shown from its start', async () => {
  const preview = page.getByRole('region', { name: 'Export preview' });
  for (const number of [2, 1]) {
    await preview.getByRole('img', { name: `Page ${number} of ` }).waitFor();
    await field('Preview page').fill(`${number}`);
    await page.keyboard.press('Enter');
    const top = async (name: string) => (await preview.getByLabel(name).boundingBox())!.y;
    expect(await top(`Page ${number} of `)).toBeGreaterThan(await top('Preview page'));
  }
});

test('the export prints the saved design', async () => {
  await button('Export PDF').click();
  await page.getByText('Exported to ').waitFor();
  const printed = execFileSync('pdftotext', [join(desktop.folder, 'Expenses.pdf'), '-'], {
    encoding: 'utf8',
  });
  const [cover, first, ...more] = printed.trim().split('\f');
  expect(cover).toContain('SOP-7');
  expect(cover).not.toContain('Page ');
  expect(first).toContain(`Page 1 of ${more.length + 1}`);

  await button('Edit watermark…').click();
  await field('Watermark text').waitFor();
  await page.keyboard.press('Escape');
  await button('Close').click();
});

test('the settings share and import designs, choose the default and keep the brand', async () => {
  await page.evaluate(async () => api.designs.save({ ...(await api.designs.list())[1]!, name: 'X' }));
  await goTo('/settings?tab=documents');
  await button('Share X as a file').click();
  const path = (await page.getByText('Saved the design to ').innerText()).replace('Saved the design to ', '');
  for (const name of ['X (2)', 'X (3)']) {
    await field('Import design file').setInputFiles(path);
    await page.getByText(`Added “${name}”`).waitFor();
  }
  await page.getByRole('radio', { name: 'X (2)' }).click();
  await page.getByText('· default').waitFor();
  await desktop.screenshot('settings-documents');
  await button('Delete X (2)').click();
  await button('Delete').click();
  const settings = () => page.evaluate(() => api.settings.get());
  await expect.poll(async () => (await settings()).export.last.docx.templateId).toBe('builtin-modern');

  await openTab('Brand kit');
  await field('Company name').pressSequentially('Northwind Traders');
  await field('Choose logo file').setInputFiles(await picture(1200, 300));
  await page.getByAltText('Your logo').waitFor();
  await desktop.screenshot('settings-brand');
  const { name, logo } = (await settings()).brand;
  expect(name).toBe('Northwind Traders');
  const stored = await sharp(Buffer.from(logo.split(',')[1]!, 'base64')).metadata();
  expect(stored).toMatchObject({ format: 'png', width: 600, height: 150 });
});
