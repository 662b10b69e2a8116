import { readdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { AxeResults } from 'axe-core';
import { HtmlValidate } from 'html-validate';
import { check } from 'linkinator';
import { chromium, type Page } from 'playwright-core';
import sharp from 'sharp';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { testCloudService } from '../support/cloudService/testCloud';
import { Reply } from '../support/standInServer';
import { App } from './app';
import { Desktop } from './desktop';
import { makeGuide } from './guides';

let page: Page;
let site: string;

const press = (on: Page, name: string) => on.getByRole('button', { name, exact: true }).click();
const files = () =>
  readdirSync(site, { recursive: true, encoding: 'utf8' }).filter((path) => path.includes('.'));

beforeAll(async () => {
  const desktop = await Desktop.start();
  site = join(desktop.folder, 'exports', 'Help center');
  const env = { VANTORELLE_EXPORT_DIR: join(desktop.folder, 'exports') };
  page = await App.start(desktop, { env }).page();
  await press(page, 'Explore a sample guide');
  await page.waitForURL(/#\/guide\//);
  await press(page, 'All guides');
  const resume = await makeGuide(
    page,
    'Résumé',
    { title: 'Type </script> here' },
    { title: 'Upload the file' },
  );
  const secret = await makeGuide(page, 'Safe combination', { title: 'Turn the dial' });
  const black = { width: 60, height: 20, channels: 3, background: '#000' } as const;
  const logo = (await sharp({ create: black }).png().toBuffer()).toString('base64');
  await page.evaluate(
    async ({ resume, secret, logo }) => {
      await api.settings.update({ brand: { enabled: true, logo: `data:image/png;base64,${logo}` } });
      const people = await api.folders.create({ title: 'People', parentId: null });
      const hiring = await api.folders.create({ title: 'Hiring', parentId: people.id });
      await api.guides.move([resume], hiring.id);
      const [first, second] = await api.steps.list(resume);
      await api.steps.update(first!.id, {
        description: `<p>Then <a href="step:${second!.id}">go on</a>.</p>`,
      });
      await api.guides.update(secret, { settings: { keepOffSites: true } });
    },
    { resume, secret, logo },
  );
  await press(page, 'Website');
  await page.getByText('1 guide marked Keep off websites is left out: “Safe combination”.').waitFor();
  await press(page, 'Export website');
  await page.getByText(`Website saved to ${site}`).waitFor({ timeout: 60_000 });
}, 120_000);

test('the pages are valid HTML, every link leads somewhere, and a kept-off guide is nowhere', async () => {
  const validator = new HtmlValidate({ root: true, extends: ['html-validate:standard'] });
  for (const path of files()) {
    const text = readFileSync(join(site, path), 'utf8');
    expect(text).not.toMatch(/safe.combination|the dial/i);
    if (path.endsWith('.html'))
      expect(
        (await validator.validateString(text, path)).results.flatMap(({ messages }) => messages),
      ).toEqual([]);
  }
  const { links } = await check({ path: site, recurse: true, checkFragments: true, checkCss: true });
  expect(links.filter(({ state }) => state === 'BROKEN')).toEqual([]);
  expect(links.map(({ url }) => url).join()).toMatch(/demos\/.*\.html/);
});

test('opened from disk, the site searches, keeps its theme and passes the accessibility check', async () => {
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
  onTestFinished(() => browser.close());
  const visitor = await browser.newPage();
  const errors: unknown[] = [];
  visitor.on('pageerror', (error) => errors.push(error));
  const faults = async () => {
    await visitor.addScriptTag({ path: createRequire(import.meta.url).resolve('axe-core/axe.min.js') });
    const { violations } = await visitor.evaluate<AxeResults>('axe.run()');
    return violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ target }) => target)}`);
  };
  await visitor.goto(pathToFileURL(join(site, 'index.html')).href);
  expect(await faults()).toEqual([]);

  await press(visitor, 'Switch light or dark');
  await visitor.getByPlaceholder('What do you need help with?').click();
  await visitor.keyboard.type('upload resume');
  await expect
    .poll(() => visitor.getByRole('option').allInnerTexts())
    .toEqual(['Résumé\nUpload the file\nPeople › Hiring']);
  await visitor.keyboard.press('Enter');
  await visitor.waitForURL(/guides\/resume\.html#step-2$/);
  await visitor.keyboard.press('/');
  await visitor.keyboard.type('upload resume');
  await visitor.getByRole('option').waitFor();
  await visitor.keyboard.press('Enter');
  await visitor.getByRole('option').waitFor({ state: 'hidden' });
  expect(await visitor.locator('html').getAttribute('data-theme')).toBe('dark');
  const underLogo = visitor.locator('.brand img').evaluate((logo) => getComputedStyle(logo).backgroundColor);
  expect(await underLogo).toBe('rgb(255, 255, 255)');

  await visitor.getByRole('link', { name: 'go on' }).click();
  expect(await visitor.locator('.step:has(:target)').getAttribute('id')).toBe('step-2');
  await press(visitor, 'Switch light or dark');
  await visitor.getByRole('link', { name: /^Next/ }).click();
  await visitor.locator('.shot img').first().click();
  await visitor.locator('.zoom').click();
  expect(await faults()).toEqual([]);
  expect(errors).toEqual([]);
});

test('a guide prints with the pictures that were never scrolled to', async () => {
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
  onTestFinished(() => browser.close());
  const visitor = await browser.newPage();
  const longPage = { contentType: 'text/css', body: '.step { margin-top: 9999px }' };
  await visitor.route('**/site.css', (route) => route.fulfill(longPage));
  const withPictures = files().find((path) => path.startsWith('demos/'))!;
  await visitor.goto(pathToFileURL(join(site, withPictures.replace('demos', 'guides'))).href);
  await visitor.evaluate(() => {
    const loaded = () => [...document.images].every(({ complete }) => complete);
    const before = loaded();
    window.print = () => Object.assign(document, { title: `${before} ${loaded()}` });
  });
  await press(visitor, 'Print');
  await expect.poll(() => visitor.title()).toBe('false true');
});

test('a help center made by a failed run is used by the next one, which is remembered', async () => {
  const service = await testCloudService();
  const app = App.start(await Desktop.start(), { env: { VANTORELLE_ACCOUNT_URL: service.origin } });
  const page = await app.page();
  await page.evaluate((token) => api.cloud.connect(token), service.token);
  await makeGuide(page, 'Printer', { title: 'Open the tray' });
  await makeGuide(page, 'Scanner', { title: 'Lift the lid' });
  const openHosted = async () => {
    await press(page, 'Website');
    await page.getByRole('radio', { name: 'On Dovra Cloud' }).click();
  };
  await page.getByRole('checkbox', { name: 'Select Printer' }).check();
  await openHosted();
  await page.getByLabel('New help center name').fill('Acme');

  service.fault('POST /api/v1/sites/acme/deployments', new Reply(400, 'Refused'));
  await press(page, 'Publish to Dovra Cloud');
  await page.getByRole('alert').filter({ hasText: /\S/ }).waitFor();
  await press(page, 'Publish to Dovra Cloud');
  await page.getByText(/^Published to .*\/acme\/ \(6 files uploaded of 6\) · private$/).waitFor();
  const home = await (await fetch(`${service.origin}/hosted/acme/`)).text();
  expect([home.includes('Printer'), home.includes('Scanner')]).toEqual([true, false]);

  await page.keyboard.press('Escape');
  await press(page, 'Deselect');
  await openHosted();
  await page.getByText('Same as last time for this help center: 1 chosen guide.').waitFor();
});
