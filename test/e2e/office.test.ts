import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { found, partsOf, printedPages } from '../support/office';
import { App } from './app';
import { Desktop } from './desktop';
import { makeGuide } from './guides';

const TITLE = 'R&D <b>';
const LISTS =
  '<ol><li>Red</li></ol><ul><li>Warm<ol><li>Pink</li></ol></li><li>Cold<ol><li>Blue</li></ol></li></ul>';

let desktop: Desktop;
let page: Page;

beforeAll(async () => {
  desktop = await Desktop.start();
  const app = App.start(desktop, { env: { VANTORELLE_EXPORT_DIR: join(desktop.folder, 'exports') } });
  page = await app.page();
  const steps = ['Open', 'Choose', 'Save'].map((title) => ({ title, description: LISTS }));
  const id = await makeGuide(page, TITLE, ...steps);
  const create = { width: 1600, height: 900, channels: 3, background: '#dbeafe' } as const;
  const picture = [...(await sharp({ create }).png().toBuffer())];
  await page.evaluate(
    async ([id, picture]) => {
      for (const step of await api.steps.list(id))
        await api.steps.replaceImage(step.id, new Uint8Array(picture));
      location.hash = `#/guide/${id}`;
    },
    [id, picture] as const,
  );
  await page.getByRole('button', { name: 'Export', exact: true }).click();
});

const choose = (name: string) => page.getByRole('radio', { name }).check({ force: true });

async function exportAs(format: string): Promise<string> {
  await page.getByRole('button', { name: `Export ${format}` }).click();
  const path = (await page.getByText('Exported to ').innerText()).replace('Exported to ', '');
  await desktop.screenshot(`export-${format}`);
  return path;
}

test('Word is previewed as pages, and LibreOffice shows the file', { timeout: 120_000 }, async () => {
  await choose('Word');
  await page.getByRole('img', { name: 'Page 1 of ' }).locator('canvas').waitFor();
  const path = await exportAs('Word');

  const [cover, contents, ...pages] = await printedPages(path);
  expect(cover).toContain(TITLE);
  expect(contents?.replaceAll(' ', '')).toContain(`1/${pages.length + 1}`);
  const numbers = found(contents!, /\.{5} *(\d+)/g);
  expect(numbers.map((number) => pages[Number(number) - 2])).toEqual(
    [/1 +Open/, /2 +Choose/, /3 +Save/].map((heading) => expect.stringMatching(heading)),
  );
  expect(found(pages.join(''), /(\w)\. +(?:Red|Pink|Blue)/g).join('')).toBe('1aa1aa1aa');

  // Word shows the numbers as they are written.
  const bytes = readFileSync(path);
  const body = partsOf(bytes)['word/document.xml']!;
  expect(found(body, /PAGEREF.*?"separate"\/>.*?<w:t[^>]*>(\d+)</g)).toEqual(numbers);

  const pictures = Object.entries(unzipSync(bytes)).filter(([name]) => name.endsWith('.png'));
  const graphics = pictures.map(([, data]) => Buffer.from(data)).find((png) => png.readUInt32BE(16) === 1240);
  const bar = await sharp(graphics).extract({ left: 108, top: 800, width: 1, height: 1 }).raw().toBuffer();
  expect(bar.toString('hex')).toBe('1f66ddff');
});

test('PowerPoint is previewed as a page, and LibreOffice shows the file', { timeout: 120_000 }, async () => {
  await choose('PowerPoint');
  const shown = page.frameLocator('iframe').locator('figure img').first();
  await expect.poll(() => shown.getAttribute('src')).toMatch(/^data:image\/png/);
  const slides = await printedPages(await exportAs('PowerPoint'));
  expect(slides).toEqual(
    [TITLE, 'Agenda', 'Open', 'Choose', 'Save'].map((title) => expect.stringContaining(title)),
  );
});
