import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Page } from 'playwright-core';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import type { Step } from '../src/shared/records';
import { openBrowserPage } from '../test/support/browserPage';
import type { Drawing } from '../test/support/pictures/page';
import { median, printTable } from './lib/compare';
import { peakMemory } from './lib/peakMemory';
import { sampleScreens } from './lib/sampleScreens';
import { type RunningApp, startApp } from './lib/startApp';

declare const drawing: Drawing;

const GUIDES = 200;
const STEPS = 10;
/** Ten of these fill a guide's share of the search index. */
const DESCRIPTION = `<p>${'Look at the list of customers and compare the résumé with the invoice. '.repeat(5)}</p>`;

const folder = mkdtempSync(join(tmpdir(), 'dovra-bench-'));
process.env.VANTORELLE_EXPORT_DIR = folder;
process.env.DISPLAY = (await startVirtualDisplay()).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
const bare = await openBrowserPage('test/support/pictures/page.tsx', 'production');
const app = await startApp();

try {
  const screens = (await sampleScreens(bare.browser, STEPS)).map((screen) => screen.toString('base64'));
  const steps = await app.page.evaluate(fillLibrary, { screens, guides: GUIDES, description: DESCRIPTION });
  // Half before and half after, so that a change in the machine's load falls on both sides.
  const drawHalf = () => bare.page.evaluate(drawAlone, { screens, steps, guides: GUIDES / 2 });
  const before = await drawHalf();
  const { time, memory } = await exportSite(app);
  const drawn = before + (await drawHalf());
  printTable([
    {
      '': `Website of ${GUIDES} guides with ${GUIDES * STEPS} screenshots`,
      'app (ms)': time.toFixed(0),
      'bare (ms)': drawn.toFixed(0),
      ratio: (time / drawn).toFixed(2),
    },
  ]);
  for (const line of memory) console.log(line);
  const keys = await searchTimes(await bare.browser.newPage());
  console.log(`Key to result: ${median(keys).toFixed(1)} ms, at worst ${Math.max(...keys).toFixed(1)} ms`);
} finally {
  await app.stop();
  await bare.browser.close();
  rmSync(folder, { recursive: true, force: true });
}
process.exit();

/** Runs in the application's page: one guide and its copies. Returns the steps of one. */
async function fillLibrary({
  screens,
  guides,
  description,
}: {
  screens: string[];
  guides: number;
  description: string;
}) {
  const { id } = await api.guides.create({ title: 'Customers' });
  const pictures = screens.map((screen) => Uint8Array.from(atob(screen), (sign) => sign.charCodeAt(0)));
  for (const step of await api.steps.addImages(id, pictures, null))
    await api.steps.update(step.id, { title: 'Open the customer', description });
  while ((await api.steps.queuedScans(id)) > 0) await new Promise((resolve) => setTimeout(resolve, 200));
  for (let copy = 1; copy < guides; copy += 1) await api.guides.duplicate(id);
  return api.steps.list(id);
}

/** Runs in the bare page: draws the same pictures from memory, six at a time as exports do, and keeps none. */
async function drawAlone({ screens, steps, guides }: { screens: string[]; steps: Step[]; guides: number }) {
  const files = screens.map(
    (screen) => new Blob([Uint8Array.from(atob(screen), (sign) => sign.charCodeAt(0))]),
  );
  window.fetch = async (url) =>
    new Response(files[steps.findIndex(({ imagePath }) => String(url).includes(imagePath!))]);
  const queue = Array.from({ length: guides }, () => steps).flat();
  const drawAll = async () => {
    for (let step = queue.pop(); step; step = queue.pop())
      await drawing.rasterizeStep(step, { format: 'png', quality: 1, maxSide: 1600, clickMarkers: true });
  };
  const start = performance.now();
  await Promise.all(Array.from({ length: 6 }, drawAll));
  return performance.now() - start;
}

async function exportSite({ page, pid }: RunningApp) {
  const peaks = async (guides: number) => {
    const core = Number(/VmHWM:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) / 1024;
    const pagePeak = await peakMemory(page.context().browser()!);
    return `After ${guides} guides memory had peaked at ${core.toFixed(0)} MB in the core and ${pagePeak} MB in the page`;
  };
  await page.getByRole('button', { name: 'Website' }).click();
  await page.getByText(`${GUIDES} guides will go on the website`).waitFor();
  await page.getByRole('button', { name: 'Export website' }).click();
  const start = performance.now();
  // Playwright's own waiting searches the whole page again and again, which would be measured too.
  const footerSays = (text: RegExp) =>
    page.waitForFunction(
      (text) => text.test(document.querySelector('.modal-footer')?.textContent ?? ''),
      text,
      { polling: 100, timeout: 900_000 },
    );
  await footerSays(/Guide 5\d of/);
  const early = await peaks(50);
  await footerSays(/Website saved/);
  return { time: performance.now() - start, memory: [early, await peaks(GUIDES)] };
}

/** From each key of a query to the results laid out, in the site as written. */
async function searchTimes(page: Page): Promise<number[]> {
  await page.goto(pathToFileURL(join(folder, 'Help center', 'index.html')).href);
  return page.evaluate((query) => {
    const field = document.querySelector('.search input') as HTMLInputElement;
    return [...query].map((key) => {
      const start = performance.now();
      field.value += key;
      field.dispatchEvent(new Event('input'));
      if (!document.querySelector<HTMLElement>('.results a')?.offsetHeight) throw new Error('No result');
      return performance.now() - start;
    });
  }, 'compare resume invoice');
}
