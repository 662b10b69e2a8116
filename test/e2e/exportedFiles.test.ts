import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import sharp from 'sharp';
import { beforeAll, expect, test, vi } from 'vitest';
import type { StepInput } from '../../src/shared/library';
import { eventually } from '../support/eventually';
import { App } from './app';
import { Desktop } from './desktop';
import { showGuide } from './guides';

/** A PDF is printed three times, and a test that gave up on one would leave the dialog locked for the next. */
const PATIENCE_MS = 120_000;
vi.setConfig({ testTimeout: 2 * PATIENCE_MS });

let desktop: Desktop;
let app: App;
let page: Page;
/** Where exports go without a dialog. */
let folder: string;
let temporary: string;

beforeAll(async () => {
  desktop = await Desktop.start();
  folder = join(desktop.folder, 'exports');
  temporary = mkdtempSync(join(desktop.folder, 'tmp-'));
  app = App.start(desktop, { env: { VANTORELLE_EXPORT_DIR: folder, TMPDIR: temporary } });
  page = await app.page();
});

/** Makes a guide, each of its steps with a picture, and shows it. */
async function openGuide(title: string, steps: StepInput[], description = ''): Promise<string> {
  if (await dialog().isVisible()) await page.keyboard.press('Escape');
  const create = { width: 1280, height: 720, channels: 3, background: '#dbeafe' } as const;
  const picture = (await sharp({ create }).png().toBuffer()).toString('base64');
  const id = await page.evaluate(
    async ([title, steps, description, picture]) => {
      const { id } = await api.guides.create({ title });
      await api.guides.update(id, { description });
      const bytes = Uint8Array.from(atob(picture), (letter) => letter.charCodeAt(0));
      for (const step of steps) {
        const { id: stepId } = await api.steps.create(id, step);
        await api.steps.replaceImage(stepId, bytes);
      }
      return id;
    },
    [title, steps, description, picture] as const,
  );
  await showGuide(page, id);
  return id;
}

const dialog = () => page.getByRole('dialog', { name: 'Export guide' });

async function choose(format: string): Promise<void> {
  if (!(await dialog().isVisible())) await page.getByRole('button', { name: 'Export', exact: true }).click();
  await dialog().getByRole('radio', { name: format }).check({ force: true });
}

/** Exports the open guide; answers the main file. */
async function exportAs(format: string): Promise<string> {
  await choose(format);
  const finished = dialog().getByText('Exported to ');
  const [earlier] = await finished.elementHandles();
  await dialog()
    .getByRole('button', { name: `Export ${format}` })
    .click();
  // It stays until the core has answered where this export goes.
  await earlier?.waitForElementState('hidden');
  await finished.waitFor({ timeout: PATIENCE_MS });
  return (await finished.innerText()).replace('Exported to ', '');
}

const textOf = (pdf: string, ...options: string[]) =>
  execFileSync('pdftotext', ['-layout', ...options, pdf, '-'], { encoding: 'utf8' });
const pagesOf = (pdf: string) => textOf(pdf).split('\f').slice(0, -1);

test('every number in the contents is the page on which its step starts', async () => {
  const steps = Array.from({ length: 30 }, (_, index): StepInput => ({ title: `Press key ${index + 1}` }));
  Object.assign(steps[0]!, { title: 'Introduction' });
  Object.assign(steps[4]!, { title: 'Save' });
  Object.assign(steps[20]!, { title: 'Save' });
  await openGuide('Keys', steps, '<p>Before you start.</p><h2>Save</h2>');
  const [cover, first, ...others] = pagesOf(await exportAs('PDF'));

  expect(cover).toContain('30 steps');
  expect(first).toContain(`1 / ${others.length + 1}`);
  const entries = [...first!.matchAll(/^ *(\d+) +(\S.*?) {2,}(\d+)$/gm)].map(([, ...parts]) => parts);
  expect(entries.map(([, title]) => title)).toEqual(steps.map(({ title }) => title));
  for (const [number, title, at] of entries)
    expect(others[Number(at) - 2]).toMatch(new RegExp(`^ *${number} +${title}$`, 'm'));
});

test('a file is named after its guide, and exporting again replaces it', async () => {
  await openGuide('Q3: Plan / Review?', [{ title: 'First' }]);
  const path = await exportAs('PDF');
  expect(basename(path)).toBe('Q3 Plan Review.pdf');
  expect(await exportAs('PDF')).toBe(path);
  await openGuide('con.report', [{}]);
  expect(basename(await exportAs('PDF'))).toBe('_con.report.pdf');
  expect(readdirSync(folder).filter((name) => /^Q3|report/.test(name))).toHaveLength(2);
});

test('a lost screenshot is left out, and the person is told which', async () => {
  const id = await openGuide('Lost', [{ title: 'Open the door' }, { title: 'Turn the key' }]);
  const steps = await page.evaluate((id) => api.steps.list(id), id);
  rmSync(join(app.userData, 'data/guides', id, steps[1]!.imagePath!));
  const path = await exportAs('JSON');
  await dialog()
    .locator('footer')
    .getByText(
      '1 screenshot couldn’t be found on this PC and was left out (step 2 “Turn the key”). The file was ' +
        'deleted, moved or damaged: restore it from a backup (Settings → Backups), or take the picture again.',
    )
    .waitFor();
  const { steps: exported } = JSON.parse(readFileSync(path, 'utf8'));
  expect(exported.map(({ image }: { image: { name: string } | null }) => image?.name)).toEqual([
    'images/01-open-the-door.png',
    undefined,
  ]);
});

test('markup in a title is text in every format', async () => {
  const title = '</title><script>alert(1)</script>';
  await openGuide(title, [{ title }, { title: 'Next' }]);
  const pdf = await exportAs('PDF');
  // The cover breaks the line where it likes.
  expect(pagesOf(pdf)[0]!.replace(/\s/g, '')).toContain(title);
  const markdown = readFileSync(await exportAs('Markdown'), 'utf8');
  expect(markdown).not.toMatch(/(?<!\\)<script/);
  expect(JSON.parse(readFileSync(await exportAs('JSON'), 'utf8')).title).toBe(title);

  const html = await exportAs('Web page');
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
  try {
    const opened = await browser.newPage();
    const seen: string[] = [];
    opened.on('request', (request) => seen.push(request.url().slice(0, 5)));
    opened.on('dialog', (box) => seen.push(box.message()));
    await opened.goto(`file://${html}`);
    expect(await opened.title()).toBe(title);
    expect(await opened.getByRole('heading', { level: 1 }).innerText()).toBe(title);
    expect(seen).toEqual(['file:']);
  } finally {
    await browser.close();
  }
});

test('a cancelled export leaves nothing behind', async () => {
  await openGuide('Stopped', Array(40).fill({ title: 'Step' }));
  await choose('PDF');
  await dialog().getByRole('img', { name: 'Page 1 of ' }).locator('canvas').waitFor();
  const status = dialog().locator('footer').getByRole('status');
  const staged = () => readdirSync(temporary).filter((name) => name.startsWith('dovra-export-'));
  const moments = [
    // Looked for in every frame: a locator looks only twice a second.
    () =>
      page.waitForFunction(() =>
        /Preparing screenshots \d+ of 40…/.test(document.querySelector('.export-status')!.textContent),
      ),
    () => eventually(() => expect(staged()).toHaveLength(1), 5),
  ];
  for (const moment of moments) {
    await dialog().getByRole('button', { name: 'Export PDF' }).click();
    await moment();
    await dialog().getByRole('button', { name: 'Cancel' }).click();
    await expect.poll(() => status.innerText()).toBe('');
  }
  await eventually(() => expect(staged()).toEqual([]));
  expect(await page.getByRole('alert').count()).toBe(0);
  expect(readdirSync(folder)).not.toContain('Stopped.pdf');
});
