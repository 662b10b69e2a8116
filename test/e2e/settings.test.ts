import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';

let desktop: Desktop;
let page: Page;
let exports: string;

beforeAll(async () => {
  desktop = await Desktop.start();
  exports = join(desktop.folder, 'exports');
  const app = App.start(desktop, { env: { VANTORELLE_EXPORT_DIR: exports } });
  page = await app.page();
  await page.getByRole('button', { name: 'Settings' }).click();
});

const openSection = (name: string) => page.getByRole('tab', { name }).click();
/** The core answers once it has taken or released the keys. */
const hotkeysSettled = () => page.evaluate(() => api.capture.hotkeyStatus());

test('a recorded hotkey works in other programs', async () => {
  await openSection('Hotkeys');
  const box = page.getByLabel('Take a single screenshot hotkey');
  await box.click();
  await desktop.waitForFocus('Dovra');
  await expect.poll(() => box.inputValue()).toBe('Press keys…');
  await hotkeysSettled();
  // It is the hotkey that starts a capture.
  await desktop.press('ctrl+alt+r');
  await expect.poll(() => box.inputValue()).toBe('Ctrl+Alt+R');
  await page.getByText('This combination is taken').waitFor();

  await box.click();
  await desktop.press('Tab', 'r', 'ctrl+alt+x');
  await expect.poll(() => box.inputValue()).toBe('Ctrl+Alt+X');
  await hotkeysSettled();

  const guide = await page.evaluate(async () => {
    const { id } = await api.guides.create({ title: 'Hotkeys' });
    await api.settings.update({ capture: { simpleCaptureConfirm: false } });
    await api.capture.setActiveGuide(id);
    return id;
  });
  desktop.program('yad', '--title=Another program', '--text=Hello');
  await expect.poll(() => desktop.windows()).toContain('Another program');
  await desktop.toWindow('Another program', 'windowactivate', '--sync');
  await desktop.press('ctrl+alt+x');
  const steps = () => page.evaluate(async (id) => (await api.steps.list(id)).length, guide);
  await expect.poll(steps).toBe(1);
});

test('a problem report holds what was written and its pictures, made smaller and without transparency', async () => {
  await openSection('Submit error report');
  await page.getByLabel('Report title').fill(' Export stops ');
  await page.getByLabel('What went wrong').fill('The PDF never comes.');
  const clear = { width: 4000, height: 1000, channels: 4 as const, background: '#00000000' };
  const picture = await sharp({ create: clear }).png().toBuffer();
  await page
    .getByLabel('Attach report images')
    .setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: picture });
  await page.getByAltText('Attached screenshot').waitFor();

  // The draft outlives its page.
  await openSection('General');
  await openSection('Submit error report');
  await page.getByRole('button', { name: 'Save report ZIP' }).click();
  await page.getByText('Report saved to').waitFor();
  const [name] = readdirSync(exports);
  const files = unzipSync(readFileSync(join(exports, name!)));
  expect(JSON.parse(Buffer.from(files['report.json']!).toString())).toMatchObject({
    title: 'Export stops',
    diagnostics: { platform: 'linux' },
  });
  const { data, info } = await sharp(files['images/screenshot-1.jpg'])
    .raw()
    .toBuffer({ resolveWithObject: true });
  expect([info.width, info.height, data[0]]).toEqual([2400, 600, 255]);
});
