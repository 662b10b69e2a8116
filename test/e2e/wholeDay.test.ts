import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { createWorker } from 'tesseract.js';
import { expect, test } from 'vitest';
import { AiProvider } from '../support/aiProvider';
import { testCloudService } from '../support/cloudService/testCloud';
import { startWordPress } from '../support/publishing/wordpress';
import { App } from './app';
import { Desktop, whenFileEnds } from './desktop';

const SECRET = 'margaret.hamilton@example.com';
const PIECES = /margaret|hamilton/i;
const FORM = ['--form', '--title=Customers', '--posx=500', '--posy=300', '--width=600', '--height=300'];
const FIELDS = ['--field=Customer name', '', '--field=Contact', SECRET, '--button=Save file:0'];
const NAME = { x: 850, y: 338 };
const SAVE = { x: 1050, y: 598 };
const TITLES = ['Choose the name', 'Save the customer'];

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click();
const see = (page: Page, text: string) => page.getByText(text).first().waitFor({ timeout: 90_000 });
const steps = (page: Page) => page.evaluate(async () => api.steps.list((await api.guides.list())[0]!.id));

/** What left the application by one road. */
interface Output {
  text: string;
  pictures: Uint8Array[];
}

function outputOf(files: Record<string, Uint8Array>): Output {
  const named = Object.entries(files);
  const isPicture = (name: string) => /\.(png|jpe?g)$/.test(name);
  return {
    text: named.map(([name, bytes]) => (isPicture(name) ? '' : Buffer.from(bytes).toString())).join('\n'),
    pictures: named.filter(([name]) => isPicture(name)).map(([, bytes]) => bytes),
  };
}

function filesIn(folder: string): Record<string, Uint8Array> {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  );
  return Object.fromEntries(
    entries.map(({ parentPath, name }) => [join(parentPath, name), readFileSync(join(parentPath, name))]),
  );
}

/** Plain Tesseract, without the application's own preparation. */
async function startReader(): Promise<(picture: Uint8Array) => Promise<string>> {
  const data = dirname(createRequire(import.meta.url).resolve('@tesseract.js-data/eng/package.json'));
  const worker = await createWorker('eng', 1, {
    langPath: join(data, '4.0.0_best_int'),
    cacheMethod: 'none',
  });
  whenFileEnds(() => worker.terminate());
  return async (picture) => {
    const enlarged = await sharp(picture).flatten({ background: '#fff' }).resize(1800).png().toBuffer();
    return (await worker.recognize(enlarged)).data.text;
  };
}

test('a day’s work, in which a secret on the screen never leaves', { timeout: 420_000 }, async () => {
  const [cloud, provider, wordpress] = await Promise.all([
    testCloudService(),
    new AiProvider().start(),
    startWordPress(whenFileEnds),
  ]);
  whenFileEnds(() => provider.close());
  const desktop = await Desktop.start();
  const exported = join(desktop.folder, 'exports');
  const app = App.start(desktop, {
    env: { VANTORELLE_ACCOUNT_URL: cloud.origin, VANTORELLE_EXPORT_DIR: exported },
  });
  let page = await app.page();
  await page.evaluate(
    async ([ai, site, password, token]) => {
      await api.settings.update({ ai, publish: { wordpress: { site, user: 'admin', status: 'publish' } } });
      await api.publish.setSecret('wordpress', password);
      await api.cloud.connect(token);
    },
    [provider.settings, wordpress.origin, wordpress.password, cloud.token] as const,
  );

  // Capture.
  await page.getByRole('button', { name: 'New guide' }).first().click();
  await page.getByRole('textbox', { name: 'Guide title' }).fill('Add a customer');
  await page.keyboard.press('Enter');
  desktop.program('yad', ...FORM, ...FIELDS);
  await expect.poll(() => app.labelAt(SAVE)).toBe('Save file');
  await page.evaluate(async () =>
    api.capture.start((await api.guides.list())[0]!.id, { area: 'window', region: null }),
  );
  const bar = await app.openedOverlay('control');
  await desktop.click(NAME);
  await see(bar, '1 step');
  await desktop.click(SAVE);
  await see(bar, '2 steps');
  await bar.getByRole('button', { name: 'Finish' }).click();

  // Annotate.
  await page.getByRole('img', { name: 'Step 1 screenshot' }).dblclick();
  const box = (await page.getByRole('img', { name: 'Screenshot being edited' }).boundingBox())!;
  await page.keyboard.press('r');
  await page.mouse.move(box.x + box.width * 0.2, box.y + box.height * 0.6);
  await page.mouse.down();
  await page.mouse.move(box.x + box.width * 0.5, box.y + box.height * 0.8, { steps: 3 });
  await page.mouse.up();
  await press(page, 'Done');

  // Have the steps written, and approve.
  provider.answer = ({ text }) => JSON.stringify({ title: TITLES[text.includes('step 1.') ? 0 : 1] });
  await press(page, 'Improve guide');
  await press(page, 'Preview improvements');
  await see(page, '2 suggestions ready.');
  await press(page, 'Apply 2 changes');
  await see(page, 'Updated 2 steps.');
  await press(page, 'Approval: No approval');
  await press(page, 'Approve now…');
  await press(page, 'Approve revision 1.0');
  await see(page, 'Approved 1.0');

  // Export in a design of one's own, and publish.
  await press(page, 'Export');
  await press(page, 'Customize design and document info…');
  await page.getByRole('tab', { name: 'Header & footer' }).click();
  await page.getByLabel('Footer right text', { exact: true }).fill('Northwind handbook');
  await press(page, 'Use this design');
  await page.getByLabel('Design name').press('Enter');
  await page.getByRole('radio', { name: 'Modern (custom)', checked: true }).waitFor();
  await press(page, 'Export PDF');
  await see(page, 'Add a customer.pdf');
  await page.getByRole('radio', { name: 'Word' }).check({ force: true });
  await press(page, 'Export Word');
  await see(page, 'Add a customer.docx');
  await press(page, 'WordPress');
  await press(page, 'Publish');
  const published = await page.getByRole('link', { name: 'Open page' }).getAttribute('href');
  await press(page, 'Close');

  // Build a website, back up, and sync to a second library.
  await press(page, 'Guides');
  await press(page, 'Website');
  await press(page, 'Export website');
  await see(page, 'Website saved to');
  await press(page, 'Close');
  await page.getByRole('checkbox', { name: 'Select Add a customer' }).check();
  await press(page, 'Keep in Dovra Cloud');
  await page.getByRole('button', { name: 'Up to date in Dovra Cloud' }).waitFor();
  await press(page, 'Settings');
  await page.getByRole('tab', { name: 'Backups' }).click();
  await press(page, 'Back up now');
  await see(page, 'Backed up 1 guide');
  const made = await steps(page);
  expect(made.map(({ title }) => title)).toEqual(TITLES);
  expect(made[0]!.annotations.map(({ kind }) => kind)).toEqual(
    expect.arrayContaining(['click-marker', 'blur', 'rect']),
  );

  const other = await App.start(await Desktop.start(), {
    env: { VANTORELLE_ACCOUNT_URL: cloud.origin },
  }).page();
  await other.evaluate((token) => api.cloud.connect(token), cloud.token);
  await press(other, 'Settings');
  await other.getByRole('tab', { name: 'Cloud sync' }).click();
  await press(other, 'Bring here');
  await see(other, 'is now on this computer');
  const kinds = (list: typeof made) =>
    list.map(({ title, annotations }) => [title, ...annotations.map(({ kind }) => kind)]);
  expect(kinds(await steps(other))).toEqual(kinds(made));

  // Lose the guide, and restore it.
  await page.evaluate((id) => api.guides.delete([id]), made[0]!.guideId);
  await press(page, 'Restore everything…');
  await press(page, 'Restore and restart');
  await app.ended;
  page = await app.page();
  expect(await steps(page)).toEqual(made);

  const pdf = join(exported, 'Add a customer.pdf');
  const taken = join(desktop.folder, 'pdf-pictures');
  execFileSync('sh', [
    '-c',
    'mkdir "$1" && pdfimages -png "$0" "$1/p" && pdftotext "$0" "$1/text"',
    pdf,
    taken,
  ]);
  const post = await (await fetch(published!)).text();
  const uploads = [...post.matchAll(/<img[^>]* src="([^"]*\/uploads\/[^"]+)"/g)];
  const outputs: Record<string, Output> = {
    provider: {
      text: provider.asked.map(({ system, text }) => system + text).join(),
      pictures: provider.asked.flatMap(({ images }) => images),
    },
    pdf: outputOf(filesIn(taken)),
    word: outputOf(unzipSync(readFileSync(join(exported, 'Add a customer.docx')))),
    wordpress: {
      text: post,
      pictures: await Promise.all(
        uploads.map(async ([, src]) => new Uint8Array(await (await fetch(src!)).arrayBuffer())),
      ),
    },
    website: outputOf(filesIn(join(exported, 'Help center'))),
  };
  for (const road of ['pdf', 'word']) expect(outputs[road]!.text, road).toContain('Northwind handbook');
  for (const road of ['pdf', 'word', 'wordpress', 'website'])
    expect(outputs[road]!.text, road).toContain(TITLES[1]);

  const read = await startReader();
  const original = readFileSync(join(app.userData, 'data/guides', made[0]!.guideId, made[0]!.imagePath!));
  expect(await read(original)).toMatch(PIECES);
  for (const [road, { text, pictures }] of Object.entries(outputs)) {
    const shown = (await Promise.all(pictures.map(read))).join('\n');
    // The caption beside the secret shows that the screenshots are there and can be read.
    expect(shown, road).toContain('Contact');
    expect(text + shown, road).not.toMatch(PIECES);
  }
  expect(cloud.requests.filter(({ body }) => PIECES.test(body.toString()))).toEqual([]);
});
