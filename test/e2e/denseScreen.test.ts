import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';

test('on a dense screen everything is larger and captures exactly what was chosen', async () => {
  const desktop = await Desktop.start();
  const resources = ['RESOURCE_MANAGER', '8s', '-set', 'RESOURCE_MANAGER', 'Xft.dpi:\t120'];
  execFileSync('xprop', ['-root', '-f', ...resources], { env: desktop.env });
  const app = App.start(desktop);
  const page = await app.page();
  expect(await page.evaluate(() => devicePixelRatio)).toBe(1.25);
  await expect.poll(() => desktop.windows()).toContain('Dovra');

  const picked = page.evaluate(() => api.capture.pickRegion());
  const picker = await app.regionPicker();
  await desktop.drag({ x: 500, y: 300 }, { x: 1100, y: 600 });
  await expect.poll(() => picker.locator('.region-picker-size').allTextContents()).toEqual(['600 × 300']);
  await desktop.press('Return');
  expect(await picked).toEqual({ x: 500, y: 300, width: 600, height: 300 });
});
