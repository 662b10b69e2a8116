import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { eventually } from '../support/eventually';
import { App } from './app';
import { Desktop } from './desktop';
import { makeGuide, showGuide } from './guides';
import { Panel } from './panel';

let desktop: Desktop;
let panel: Panel;
let app: App;
let page: Page;

const route = () => new URL(page.url()).hash;

async function close(): Promise<void> {
  await desktop.toWindow('Dovra', 'windowactivate', '--sync');
  await desktop.press('alt+F4');
  await expect.poll(() => desktop.windows()).not.toContain('Dovra');
}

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

test('a hidden window holds back nothing that was typed in it', async () => {
  await panel.choose('Open Dovra');
  const id = await makeGuide(page, 'Guide', { title: 'Open settings' });
  await showGuide(page, id);
  // Emptied, it waits for the person to leave it, who may be about to type anew.
  await page.getByRole('textbox', { name: 'Step 1 title' }).fill('');
  await app.disconnect();
  await close();
  page = await app.page();
  await expect.poll(() => page.evaluate(async (id) => (await api.steps.list(id))[0]?.title, id)).toBe('');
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
