import {
  cpSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { type Browser, chromium } from 'playwright-core';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import { median, printTable } from './lib/compare';
import { openExport } from './lib/openExport';
import { sampleScreens } from './lib/sampleScreens';
import { type RunningApp, startApp } from './lib/startApp';

const STEPS = 100;
const RUNS = 3;

const folder = mkdtempSync(join(tmpdir(), 'dovra-bench-'));
process.env.TMPDIR = folder;
process.env.VANTORELLE_EXPORT_DIR = join(folder, 'exports');
process.env.DISPLAY = (await startVirtualDisplay()).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
const app = await startApp();

try {
  await openExport(app, await sampleScreens(browser, STEPS));
  const times = { drawing: [] as number[], whole: [] as number[], bare: [] as number[] };
  let file = '';
  let bareSize = 0;
  for (let run = 0; run < RUNS; run += 1) {
    const made = await exportPdf(app);
    file = made.path;
    times.drawing.push(made.drawn);
    times.whole.push(made.finished);
    const start = performance.now();
    bareSize = (await print(browser)).length;
    times.bare.push(performance.now() - start);
  }
  const bare = median(times.bare);
  const row = (name: string, time: number) => ({
    '': name,
    'app (ms)': time.toFixed(0),
    'bare (ms)': bare.toFixed(0),
    ratio: (time / bare).toFixed(2),
  });
  const whole = median(times.whole);
  printTable([
    row(`PDF of ${STEPS} drawn screenshots`, whole - median(times.drawing)),
    row('with drawing the annotated screenshots', whole),
  ]);
  const megabytes = (bytes: number) => (bytes / 1024 / 1024).toFixed(1);
  console.log(`The file has ${megabytes(statSync(file).size)} MB, printed barely ${megabytes(bareSize)} MB`);
  console.log(`Memory peaked at ${peak(app.pid)} MB in the core and ${await pagePeak(app)} MB in the page`);
} finally {
  await app.stop();
  await browser.close();
  rmSync(folder, { recursive: true, force: true });
}
process.exit();

/** Presses the button; answers when the screenshots were drawn and when the file was there. */
async function exportPdf({ page }: RunningApp) {
  const start = performance.now();
  await page.getByRole('button', { name: 'Export PDF' }).click();
  await page.getByText('Preparing screenshots').waitFor();
  await page.getByText('Exporting…').waitFor({ timeout: 120_000 });
  const drawn = performance.now() - start;
  await keepStagedPage();
  const finished = page.getByText('Exported to ');
  await finished.waitFor({ timeout: 120_000 });
  const path = (await finished.innerText()).replace('Exported to ', '');
  return { drawn, finished: performance.now() - start, path };
}

/** Copies the page that the core prints, with its pictures, once the numbers of its contents are in. */
async function keepStagedPage(): Promise<void> {
  if (existsSync(join(folder, 'page'))) return;
  for (;;) {
    const staged = readdirSync(folder).find((name) => name.startsWith('dovra-export-'));
    const page = staged && join(folder, staged, 'index.html');
    const html = page && existsSync(page) ? readFileSync(page, 'utf8') : '';
    // The last page that the core writes has flat pictures in place of the screenshots.
    if (staged && html.includes('.png.jpg') && html.trimEnd().endsWith('</html>')) {
      cpSync(join(folder, staged), join(folder, 'page'), { recursive: true });
      writeFileSync(join(folder, 'page', 'index.html'), html.replaceAll('.png.jpg', '.png'));
      return;
    }
    await setTimeout(20);
  }
}

async function print(browser: Browser): Promise<Uint8Array> {
  const page = await browser.newPage();
  await page.goto(`file://${join(folder, 'page', 'index.html')}`);
  const band = '<span class="pageNumber" style="font-size: 8pt"></span>';
  const pdf = await page.pdf({
    format: 'A4',
    margin: { top: '18mm', right: '16mm', bottom: '18mm', left: '16mm' },
    displayHeaderFooter: true,
    headerTemplate: band,
    footerTemplate: band,
    printBackground: true,
    outline: true,
    tagged: true,
  });
  await page.close();
  return pdf;
}

/** The most memory that a process has had, in MB. */
function peak(pid: number): number {
  const status = readFileSync(`/proc/${pid}/status`, 'utf8');
  return Math.round(Number(/VmHWM:\s+(\d+)/.exec(status)?.[1]) / 1024);
}

async function pagePeak({ page }: RunningApp): Promise<number> {
  const session = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  return Math.max(...processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => peak(id)));
}
