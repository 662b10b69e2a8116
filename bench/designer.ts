import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { chromium } from 'playwright-core';
import sharp from 'sharp';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import type { ExportJob } from '../src/shared/export/job';
import { median, printTable } from './lib/compare';
import { openExport } from './lib/openExport';
import { sampleScreens } from './lib/sampleScreens';
import { startApp } from './lib/startApp';

const PREVIEWS = 100;
const TIMED = 7;
const PAUSE_MS = 500;

/** The page, which keeps the last job that it had printed. */
type Watched = typeof window & { lastJob: ExportJob };

const folder = mkdtempSync(join(tmpdir(), 'dovra-bench-'));
process.env.TMPDIR = folder;
process.env.DISPLAY = (await startVirtualDisplay()).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
const app = await startApp();
const { page } = app;

try {
  await openExport(app, await sampleScreens(browser, 5));
  await page.evaluate(() => {
    const { renderPdf } = api.export;
    api.export.renderPdf = (job) => {
      (window as Watched).lastJob = job;
      return renderPdf(job);
    };
  });
  await page.getByRole('button', { name: 'Customize design' }).click();
  await page.getByRole('tab', { name: 'Steps' }).click();
  await page.locator('.studio canvas').first().waitFor();
  await keepPages();

  const times = { app: [] as number[], bare: [] as number[] };
  for (let run = 0; run < TIMED; run += 1) {
    times.app.push(await preview());
    times.bare.push(await printBarely());
  }
  const [time, bare] = [median(times.app), median(times.bare)];
  const figures = {
    'app (ms)': time.toFixed(0),
    'bare (ms)': bare.toFixed(0),
    ratio: (time / bare).toFixed(2),
  };
  printTable([{ '': 'Design preview of 5 steps', ...figures }]);
  const frames = await dragWhilePrinting();
  console.log(
    `Dragging a large picture while the core prints: ${median(frames).toFixed(1)} ms a frame, ` +
      `at most ${Math.max(...frames).toFixed(0)} ms`,
  );

  await page.getByRole('button', { name: 'Delete element' }).click();
  await page.getByRole('tab', { name: 'Steps' }).click();
  await page.locator('.studio canvas').first().waitFor();
  await preview();
  const before = await holdings();
  for (let run = 0; run < PREVIEWS; run += 1) await preview();
  printTable([
    { '': 'Before', ...before },
    { '': `After ${PREVIEWS} previews`, ...(await holdings()) },
  ]);
} finally {
  await app.stop();
  await browser.close();
  rmSync(folder, { recursive: true, force: true });
}
process.exit();

/** Changes the design; returns the time from the end of the pause until the first page is drawn anew. */
function preview(): Promise<number> {
  return page.evaluate(async (pause) => {
    const firstPage = () => document.querySelector('.studio canvas');
    const old = firstPage();
    document.querySelector<HTMLElement>('[aria-label="Completion checkboxes"]')!.click();
    const start = performance.now() + pause;
    while (firstPage() === old) await new Promise(requestAnimationFrame);
    return performance.now() - start;
  }, PAUSE_MS);
}

async function keepPages(): Promise<void> {
  const files = await page.evaluate(() =>
    (window as Watched).lastJob.files.map(({ path, data }) => ({
      path,
      data: typeof data === 'string' ? data : [...data],
    })),
  );
  for (const { path, data } of files) {
    const file = join(folder, 'pages', path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, typeof data === 'string' ? data : Buffer.from(data));
  }
}

/** Cover and body printed once each: no page numbers in the contents, no merging, nothing drawn on screen. */
async function printBarely(): Promise<number> {
  const context = await browser.newContext();
  const start = performance.now();
  for (const name of ['cover.html', 'index.html']) {
    const sheet = await context.newPage();
    await sheet.goto(`file://${join(folder, 'pages', name)}`);
    await sheet.pdf({ format: 'A4', printBackground: true, outline: true, tagged: true });
    await sheet.close();
  }
  const time = performance.now() - start;
  await context.close();
  return time;
}

async function holdings(): Promise<Record<string, string>> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  const { targetInfos } = await session.send('Target.getTargets');
  await session.detach();
  return {
    windows: String(targetInfos.filter(({ type }) => type === 'page').length),
    folders: String(readdirSync(folder).filter((name) => name.startsWith('dovra-export-')).length),
    'page heap (MB)': (usedSize / 2 ** 20).toFixed(1),
  };
}

/** Returns the times between frames. */
async function dragWhilePrinting(): Promise<number[]> {
  const noise = { type: 'gaussian', mean: 128, sigma: 40 } as const;
  const buffer = await sharp({ create: { width: 1200, height: 800, channels: 3, background: '#fff', noise } })
    .png()
    .toBuffer();
  await page.getByRole('tab', { name: 'Cover' }).click();
  await page.getByLabel('Add picture').setInputFiles({ name: 'photo.png', mimeType: 'image/png', buffer });
  const picture = page.getByRole('group', { name: 'Cover page' }).getByRole('button', { name: 'Picture' });
  await picture.hover();
  await page.mouse.down();
  const { x, y } = (await picture.boundingBox())!;
  const frames = page.evaluate(async () => {
    let printing = true;
    void api.export.renderPdf((window as Watched).lastJob).finally(() => {
      printing = false;
    });
    const stamps: number[] = [];
    while (printing) stamps.push(await new Promise(requestAnimationFrame));
    return stamps.slice(1).map((stamp, index) => stamp - stamps[index]!);
  });
  await page.mouse.move(x, y + 400, { steps: 120 });
  await page.mouse.up();
  return frames;
}
