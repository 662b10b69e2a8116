import { chromium, type Page } from 'playwright-core';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { NINJA_KEYS, NinjaStandIn } from '../support/publishing/ninjaStandIn';
import { startWordPress } from '../support/publishing/wordpress';
import { App } from './app';
import { Desktop, whenFileEnds } from './desktop';
import { filesHolding } from './filesHolding';
import { makeGuide } from './guides';

const TITLE = 'Press <Enter> & <img src=x onerror="document.title=1"> --don\'t';
const TEXT = `Run [gallery] with --quiet - it's 1920x1080... :) \`\`a\`\` "b" (tm) C:\\dir`;
const BLUR = { kind: 'blur', id: 'blur', x: 0, y: 0, width: 900, height: 1080, reason: 'manual' } as const;

let desktop: Desktop;
let app: App;
let page: Page;
let guideId: string;

const button = (name: string) => page.getByRole('button', { name, exact: true });
const go = (route: string) => page.evaluate((route) => void Object.assign(location, { hash: route }), route);

async function addIntegration(name: string) {
  await go('/settings?tab=integrations');
  await button('Browse integrations').first().click();
  await button(`Connect ${name}`).click();
}

async function openPanel(name: string) {
  await go(`/guide/${guideId}`);
  await button('Export').click();
  await button(name).click();
}

beforeAll(async () => {
  desktop = await Desktop.start();
  app = App.start(desktop);
  page = await app.page();
  guideId = await makeGuide(page, TITLE);
  const stripes = `<svg width="1920" height="1080"><path d="M0 540H1920" stroke="#000" stroke-width="1080" stroke-dasharray="4"/></svg>`;
  const picture = await sharp(Buffer.from(stripes)).flatten({ background: '#fff' }).png().toBuffer();
  const patch = {
    title: 'Open [caption]',
    description: `<p>${TEXT}</p><pre><code>${TEXT}</code></pre>`,
  };
  await page.evaluate(
    async ([id, bytes, patch, blur]) => {
      const [step] = await api.steps.addImages(id, [new Uint8Array(bytes)], null);
      await api.steps.update(step!.id, patch);
      await api.steps.setImageEdits(step!.id, { annotations: [blur], crop: null });
    },
    [guideId, [...picture], patch, BLUR] as const,
  );
});

test('a guide goes to a real WordPress as it was written, and is updated there', {
  timeout: 120_000,
}, async () => {
  const site = await startWordPress(whenFileEnds);
  await addIntegration('WordPress');
  await page.getByLabel('WordPress site').fill(site.origin);
  await page.getByLabel('WordPress username').fill('admin');
  const password = page.getByLabel('WordPress Application password');
  await password.fill(site.password);
  await page.getByLabel('WordPress status').selectOption('Published');
  await password.press('Enter');
  await button('Test connection').click();
  await page.getByText('Connected as admin.').waitFor();
  await desktop.screenshot('publish-settings');

  await openPanel('WordPress');
  await button('Change…').click();
  await page.getByRole('searchbox', { name: 'Search pages' }).press('Escape');
  await button('Change…').click();
  await page.getByRole('searchbox', { name: 'Search pages' }).fill('No such page');
  await page.getByText('Nothing found.').click();
  await page.keyboard.press('Escape');
  await button('Change…').waitFor();
  await button('Publish').dblclick();
  await page.getByRole('link', { name: 'Open page' }).waitFor();
  const address = `${site.origin}/sample-page/`;
  const description = `<p>${address}</p><pre><code>curl -L\n${address}\n-o a</code></pre>`;
  await page.evaluate(([id, description]) => api.steps.create(id, { title: 'Added later', description }), [
    guideId,
    description,
  ] as const);
  const guide = () => page.evaluate(async (id) => (await api.guides.get(id))!, guideId);
  const { updatedAt } = await guide();
  await button('Update page').click();
  await page.getByText('Updated.').waitFor();
  await desktop.screenshot('publish-panel');
  const { settings, ...after } = await guide();
  const record = settings.published.wordpress!;
  expect([after.updatedAt, record.at > updatedAt]).toEqual([updatedAt, true]);
  expect(await page.evaluate(() => api.publish.destinations('wordpress', 'onerror'))).toEqual([
    { id: record.id, title: TITLE },
  ]);

  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
  whenFileEnds(() => browser.close());
  const visitor = await browser.newPage();
  await visitor.route(
    ({ origin }) => origin !== site.origin,
    (route) => route.abort(),
  );
  await visitor.goto(record.url);
  const content = visitor.locator('.entry-content');
  expect(await visitor.locator('.wp-block-post-title').innerText()).toBe(TITLE);
  expect(await content.locator('h2, p, pre').allInnerTexts()).toEqual([
    '1. Open [caption]',
    TEXT,
    TEXT,
    '2. Added later',
    address,
    `curl -L\n${address}\n-o a`,
  ]);
  for (const words of ["it's 1920x1080", "don't press"])
    expect(await site.rest(`/pages?search=${encodeURIComponent(words)}`)).toMatchObject([
      { id: Number(record.id) },
    ]);
  for (const word of ['type', 'card']) expect(await site.rest(`/pages?search=${word}`)).toEqual([]);
  const shown = await content.locator('img').evaluate(async (image: HTMLImageElement) => {
    await image.decode();
    return { src: image.src, right: image.getBoundingClientRect().right, page: innerWidth };
  });
  expect(shown.right).toBeLessThan(shown.page);
  const uploaded = Buffer.from(await (await fetch(shown.src)).arrayBuffer());
  const contrast = async (left: number) => {
    const part = await sharp(uploaded).extract({ left, top: 300, width: 300, height: 100 }).toBuffer();
    return (await sharp(part).stats()).channels[0]!.stdev;
  };
  expect(await contrast(200)).toBeLessThan((await contrast(1100)) / 2);

  await site.rest(`/pages/${record.id}`, 'DELETE');
  await button('Update page').click();
  await page.getByRole('alert').getByText('WordPress couldn’t find that page').waitFor();
  expect((await guide()).settings.published.wordpress).toEqual(record);
  await page.keyboard.press('Escape');

  expect(filesHolding(app.userData, site.password)).toEqual([]);
});

test('NinjaOne is set up, gets a PDF over a chosen document, and a batch updates it', async () => {
  const ninja = await new NinjaStandIn().start();
  whenFileEnds(() => ninja.close());
  ninja.add({ name: 'Onboarding.pdf', isNinjaArticle: false, organizationId: 7 }, 'IT');
  await addIntegration('NinjaOne');
  await page.getByRole('radio', { name: 'Another address' }).check();
  await page.getByLabel('NinjaOne address').fill(`${ninja.origin}/#/home`);
  await button('Next').click();
  await page.getByLabel('Client ID').fill(NINJA_KEYS.clientId);
  await page.getByLabel('Client secret').fill(NINJA_KEYS.clientSecret);
  await page.getByLabel('Client secret').press('Enter');
  await page.getByRole('radio', { name: 'One organization' }).click();
  await page.getByLabel('Search organizations').fill('ac');
  await button('Acme ID 7').click();
  await button('Test publish').click();
  await page.getByText('NinjaOne keeps screenshots inside articles.').waitFor();
  await button('Done').click();

  await openPanel('NinjaOne');
  await page.getByRole('radio', { name: 'Article' }).click();
  await page.frameLocator('iframe').locator('[data-ninja-article] img').waitFor();
  await desktop.screenshot('publish-article');
  const name = page.getByLabel('Article name');
  const ownName = await name.inputValue();
  const choose = async () => {
    await button('Choose existing document…').click();
    await button('Open folder IT').click();
    await button('Select document Onboarding.pdf').click();
    await expect.poll(() => name.inputValue()).toBe('Onboarding');
  };
  await choose();
  await button('Cancel replacement').click();
  expect(await name.inputValue()).toBe(ownName);
  expect(await page.getByRole('radio', { name: 'Article' }).isChecked()).toBe(true);
  await choose();
  await page.getByRole('checkbox', { name: 'Replace this document' }).check();
  await button('Replace document').click();
  await page.getByText('Updated.').waitFor();
  expect(ninja.live()).toEqual(['IT/Onboarding.pdf']);
  const upload = await ninja.received('POST */articles/upload')[0]!.form();
  expect(await (upload.get('files') as File).slice(0, 5).text()).toBe('%PDF-');
  await page.keyboard.press('Escape');

  await page.evaluate((id) => api.guides.update(id, { title: 'Renamed' }), guideId);
  await go('/');
  await page.getByRole('checkbox', { name: 'Renamed' }).check();
  await button('Export').click();
  await button('NinjaOne').click();
  await button('Publish 1 guide').click();
  await page.getByText('Published 1 guide').waitFor();
  expect(ninja.live()).toEqual(['IT/Renamed.pdf']);
});
