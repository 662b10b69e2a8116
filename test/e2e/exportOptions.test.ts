import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';
import { makeGuide } from './guides';

test('a guide is copied, exported with options and a preset, and exported in a batch', async () => {
  const desktop = await Desktop.start();
  const folder = join(desktop.folder, 'exports');
  const page = await App.start(desktop, { env: { VANTORELLE_EXPORT_DIR: folder } }).page();
  const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
  const choose = (name: string) => page.getByRole('radio', { name, exact: true }).click();
  const gone = await makeGuide(page, 'Gone', {});
  const id = await makeGuide(page, 'Save', { title: 'Click Save', description: '<p>It is at the top.</p>' });
  const create = { width: 1280, height: 720, channels: 3, background: '#93c5fd' } as const;
  const picture = [...(await sharp({ create }).png().toBuffer())];
  await page.evaluate(
    async ([id, picture]) => {
      await api.steps.replaceImage((await api.steps.list(id))[0]!.id, new Uint8Array(picture));
      location.hash = `#/guide/${id}`;
    },
    [id, picture] as const,
  );

  await button('Copy guide').click();
  await desktop.screenshot('copy-menu');
  const copyNow = await page.evaluateHandle(() => {
    const { copyRich } = api.export;
    let copy = () => {};
    const asked = new Promise<void>((resolve) => {
      copy = resolve;
    });
    api.export.copyRich = (...copied) => asked.then(() => copyRich(...copied));
    return copy;
  });
  await page.getByRole('menuitem', { name: 'Copy with screenshots' }).click();
  await desktop.toWindow('Dovra', 'windowactivate', '--sync');
  await desktop.press('alt+F4');
  await page.getByText('This is still running.').waitFor();
  await copyNow.evaluate((copy) => copy());
  await page.getByText('Copied 1 step with 1 screenshot. Paste it anywhere.').waitFor();
  const pasted = execFileSync('xclip', ['-o', '-selection', 'clipboard', '-t', 'text/html'], {
    env: desktop.env,
  });
  expect(String(pasted)).toContain('<img src="data:image/jpeg;base64,');

  await button('Export').click();
  for (const size of ['Small (1200 px)', 'Tiny (800 px)']) {
    await page.getByLabel('Image size').selectOption(size);
    await button('Save').click();
    await page.getByLabel('Preset name').fill('Client A');
    await page.keyboard.press('Enter');
  }
  const stored = () => page.evaluate(async () => (await api.settings.get()).export);
  await expect.poll(stored).toMatchObject({
    presets: [{ name: 'Client A', options: { imageMaxWidth: 800 } }],
    last: { pdf: { imageMaxWidth: 1600 } },
  });
  await desktop.screenshot('export-options');

  await choose('Interactive demo');
  await page.frameLocator('iframe').getByRole('button', { name: 'Start', exact: true }).click();
  await desktop.screenshot('export-demo');

  await page.evaluate(() => api.settings.update({ general: { theme: 'dark' } }));
  await choose('Images');
  await page.getByLabel('Image size').selectOption('Tiny (800 px)');
  await page.getByRole('switch', { name: 'Save images as ZIP' }).click();
  await page.getByRole('button', { name: 'Enlarge Click Save' }).waitFor();
  for (const name of ['Save.zip', 'Save (2).zip']) {
    await button('Export Images').click();
    await page.getByText(`Exported to ${join(folder, name)}`).waitFor();
  }
  await desktop.screenshot('export-images');
  const zipped = unzipSync(readFileSync(join(folder, 'Save.zip')));
  expect((await sharp(zipped['01-click-save.png']).metadata()).width).toBe(800);

  await page.keyboard.press('Escape');
  await button('Guides').click();
  await page.getByRole('checkbox', { name: 'Select all guides' }).click();
  await button('Export').click();
  await choose('Web page');
  await page.evaluate((id) => api.guides.delete([id]), gone);
  await desktop.screenshot('export-batch');
  await button('Export 2 guides').click();
  await page.getByText('Exported 1 guide').waitFor();
  await page.getByText('Gone: This guide no longer exists').waitFor();
  expect(readdirSync(folder)).toContain('Save.html');
}, 120_000);
