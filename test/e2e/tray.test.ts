import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { eventually } from '../support/eventually';
import { App } from './app';
import { Desktop } from './desktop';
import { Panel } from './panel';

let desktop: Desktop;
let panel: Panel;
let app: App;
let page: Page;

const route = () => new URL(page.url()).hash;

beforeAll(async () => {
  desktop = await Desktop.start();
  panel = await Panel.start(desktop);
  app = App.start(desktop);
});

test('a new guide can be asked for before the window has loaded', async () => {
  await panel.choose('New guide and capture steps…');
  page = await app.page();
  await expect.poll(route).toMatch(/^#\/guide\/[\w-]+/);
  expect(await page.evaluate(() => api.guides.list())).toMatchObject([{ title: 'Untitled' }]);
});

test('closing the window hides it while the tray icon keeps the application', async () => {
  await page.evaluate(() => api.settings.update({ general: { closeToTray: true } }));
  const close = async () => {
    await desktop.toWindow('Dovra', 'windowactivate', '--sync');
    await desktop.press('alt+F4');
    await expect.poll(() => desktop.windows()).not.toContain('Dovra');
  };
  await close();
  await panel.choose('Check for updates');
  await expect.poll(() => desktop.windows()).toContain('Dovra');
  await expect.poll(route).toBe('#/settings?tab=data');
  await page.getByRole('tab', { name: 'Data & about', selected: true }).waitFor();
  await desktop.screenshot('check-for-updates');
  await close();
  // The browser under the pages shows none of its own.
  expect(panel.icons).toBe(1);
});

test('the icon goes and comes with its setting', async () => {
  const setTray = (tray: boolean) =>
    page.evaluate((tray) => api.settings.update({ general: { tray } }), tray);
  await setTray(false);
  await eventually(() => expect(panel.menu()).rejects.toThrow());
  await setTray(true);
  await eventually(() => expect(panel.menu()).resolves.toHaveLength(6));
});

test('quitting ends every process', async () => {
  expect(app.processes().length).toBeGreaterThan(3);
  await panel.choose('Quit Dovra');
  expect(await app.ended).toBe(0);
  await expect.poll(() => app.processes()).toEqual([]);
});
