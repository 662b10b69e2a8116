import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { visitSignInPage } from '../support/cloudService/signIn';
import { testCloudService } from '../support/cloudService/testCloud';
import { TestComputer } from '../support/cloudService/testComputer';
import { eventually } from '../support/eventually';
import { App } from './app';
import { Desktop } from './desktop';
import { filesHolding } from './filesHolding';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const see = (page: Page, text: string) => page.getByText(text).first().waitFor();
const titles = (page: Page) =>
  page.evaluate(async () => (await api.guides.list()).map(({ title }) => title).sort());

const rename = (page: Page, title: string) =>
  page.evaluate(async (next) => {
    const [guide] = await api.guides.list();
    await api.guides.update(guide!.id, { title: next });
  }, title);

/** The application on a desktop of its own, whose browser only notes the address it is given. */
async function computer(address: string) {
  const desktop = await Desktop.start();
  const bin = join(desktop.folder, 'bin');
  mkdirSync(bin);
  writeFileSync(join(bin, 'xdg-open'), `#!/bin/sh\necho "$1" > ${bin}/new && mv ${bin}/new ${bin}/opened\n`, {
    mode: 0o755,
  });
  const app = App.start(desktop, {
    env: { VANTORELLE_ACCOUNT_URL: address, PATH: `${bin}:${process.env.PATH}` },
  });
  const opened = () => eventually(() => readFileSync(join(bin, 'opened'), 'utf8').trim());
  return { desktop, app, page: await app.page(), opened };
}

test('two computers share guides and backups through one account', { timeout: 120_000 }, async () => {
  const service = await testCloudService();
  const first = await computer(service.origin);
  const second = await computer(service.origin);
  const [a, b] = [first.page, second.page];

  await a.evaluate(() => api.guides.create({ title: 'Printer' }));
  await a.getByRole('checkbox', { name: 'Select Printer' }).check();
  await press(a, 'Keep in Dovra Cloud');
  await press(a, 'Sign in with Dovra');
  await visitSignInPage(await first.opened());
  await see(a, 'Connected to Dovra Cloud');
  await a.goBack();
  await press(a, 'Keep in Dovra Cloud');
  await press(a, 'Up to date in Dovra Cloud');

  await press(b, 'Settings');
  await b.getByRole('tab', { name: 'Cloud sync' }).click();
  await press(b, 'Connect…');
  await b.getByText('Use a token instead').click();
  await b.getByLabel('Dovra Cloud token').fill(service.token);
  await press(b, 'Connect');
  await see(b, 'No help centers yet.');
  await b.getByRole('tab', { name: 'Cloud sync' }).click();
  await press(b, 'Bring here');
  await see(b, '“Printer” is now on this computer');

  await rename(a, 'Printer at A');
  await rename(b, 'Printer at B');
  service.fault('POST */finish', 'drop');
  await press(a, 'Sync now');
  await a.getByRole('alert').getByText('Couldn’t reach Dovra Cloud.').waitFor();
  service.fault('GET */sync/guides', 'drop', 2);
  await press(a, 'Sync now');
  await a.getByRole('status').getByText('Couldn’t reach Dovra Cloud.').waitFor();
  await a.getByRole('list', { name: 'Synced guides' }).getByText('Printer at A').waitFor();
  await press(a, 'Sync now');
  await see(a, 'Synced: 1 sent, 0 received');
  await press(b, 'Sync now');
  await see(b, 'Some guides need a decision');
  expect(await titles(b)).toEqual(['Printer at B']);
  await press(b, 'Choose…');
  await b.getByRole('button', { name: /^Keep both/ }).click();
  await see(b, 'Done');
  expect(await titles(b)).toEqual(['Copy of Printer at B', 'Printer at A']);

  await press(b, 'More for Printer at A');
  await b.getByRole('menuitem', { name: 'Stop syncing' }).click();
  await press(b, 'Stop syncing');
  await see(b, 'No longer synced');
  await rename(a, 'Printer again');
  await a.evaluate(() => api.sync.run());
  await press(b, 'Bring here');
  await see(b, 'Some guides need a decision');
  expect(await titles(b)).toEqual(['Copy of Printer at B', 'Printer at A']);

  await b.getByRole('tab', { name: 'Backups' }).click();
  await b.getByRole('switch', { name: 'Also back up to Dovra Cloud' }).click();
  await press(b, 'Back up now');
  await see(b, 'Last uploaded');
  await a.getByRole('tab', { name: 'Backups' }).click();
  await press(a, 'Restore guides…');
  await a.getByRole('dialog').getByText('Copy of Printer at B').waitFor();

  for (const { app } of [first, second]) expect(filesHolding(app.userData, service.token)).toEqual([]);
});

test('text that is being typed when a pull arrives is kept, as a conflict', async () => {
  const service = await testCloudService();
  const other = new TestComputer(service);
  const { id } = other.guides.create({ title: 'Printer' });
  const callout = { id: 'c', type: 'info', position: 'after-title', title: '', description: '' } as const;
  other.steps.create(id, { title: 'Open the lid', settings: { textBlocks: [callout] } });
  await other.sync.keep([id]);

  const { page } = await computer(service.origin);
  await page.evaluate(async (token) => {
    await api.cloud.connect(token);
    const { cloudOnly } = await api.sync.status();
    location.hash = `/guide/${await api.sync.download(cloudOnly[0]!.id)}`;
  }, service.token);
  const field = page.getByLabel('Callout text');
  await field.click();

  other.rename(id, 'Printer elsewhere');
  await other.sync.run();
  service.fault('GET /storage/*', () => page.keyboard.type('Mind the toner'));
  const pass = () => page.evaluate(() => api.sync.run());
  expect(await pass()).toMatchObject({ pulled: 0 });
  await expect.poll(pass).toEqual({ pushed: 0, pulled: 0, conflicts: 1 });
  // On a busy machine the text is saved in pieces, and a reload would come between them.
  const saved = () =>
    page.evaluate(async () => JSON.stringify(await api.steps.list((await api.guides.list())[0]!.id)));
  await expect.poll(saved).toContain('Mind the toner');
  await page.reload();
  await expect.poll(() => field.inputValue()).toBe('Mind the toner');
});
