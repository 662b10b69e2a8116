import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';

test('on a dense screen everything is larger and captures exactly what was chosen', async () => {
  const desktop = await Desktop.start();
  const resources = ['RESOURCE_MANAGER', '8s', '-set', 'RESOURCE_MANAGER', 'Xft.dpi:\t120'];
  execFileSync('xprop', ['-root', '-f', ...resources], { env: desktop.env });
  const app = await App.start(desktop);
  const page = await app.page();
  expect(await page.evaluate(() => devicePixelRatio)).toBe(1.25);
  await expect.poll(() => desktop.windows()).toContain('Dovra');

  const picked = page.evaluate(() => api.capture.pickRegion());
  const picker = await app.regionPicker();
  await desktop.xdotool('mousemove', '500', '300', 'mousedown', '1', 'mousemove', '900', '400');
  await desktop.xdotool('mousemove', '1100', '600', 'mouseup', '1');
  await picker.getByText('600 × 300').waitFor();
  await desktop.press('Return');
  expect(await picked).toEqual({ x: 500, y: 300, width: 600, height: 300 });
});
