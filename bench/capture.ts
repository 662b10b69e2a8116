import { spawn } from 'node:child_process';
import { rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import { Recognition } from '../src/platform/capture/reading/recognition';
import { encodePng } from '../src/platform/capture/screen/png';
import { grabDrawable } from '../src/platform/capture/screen/underlay';
import { connectX11 } from '../src/platform/x11/connection';
import { median, printTable } from './lib/compare';
import { sampleScreens } from './lib/sampleScreens';
import { startApp } from './lib/startApp';

const SCREEN = { x: 0, y: 0, width: 1920, height: 1080 };
const SAVE_BUTTON = { x: 1050, y: 598 };
const MEASURED = 15;
const SCANS = 3;
const FAST_CLICKS = 200;
const FAST_CLICK_MS = 200;
const LEFT = 1;
const PRESS = 4;
const RELEASE = 5;
const MOVE = 6;

process.env.DISPLAY = (await startVirtualDisplay(SCREEN)).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
const connection = await connectX11();
const input = await connection.extension('xtest');
const { page, stop } = await startApp();
const form = ['--form', '--field=Customer name', 'Ada', '--field=Contact', 'ada@example.com'];
const place = ['--posx=500', '--posy=300', '--width=600', '--height=300'];
const program = spawn('yad', [...form, ...place, '--button=Save file:true'], { stdio: 'ignore' });
await setTimeout(1500);

try {
  await compareScan();
  const taken: number[] = [];
  const bare: number[] = [];
  const times = await capture(async () => {
    for (let run = 0; run < MEASURED; run += 1) {
      taken.push(click());
      await setTimeout(1000);
      const start = performance.now();
      await encodePng(await grabDrawable(connection, connection.root, SCREEN));
      bare.push(performance.now() - start);
    }
  });
  const [app, grab] = [median(times.map((time, run) => time - taken[run]!)), median(bare)];
  printTable([
    {
      '': 'Click to stored step; one bare grab and PNG',
      'app (ms)': app.toFixed(0),
      'bare (ms)': grab.toFixed(0),
      ratio: (app / grab).toFixed(2),
    },
  ]);

  const steps = await capture(async () => {
    const start = performance.now();
    for (let run = 1; run <= FAST_CLICKS; run += 1) {
      click();
      await setTimeout(start + run * FAST_CLICK_MS - performance.now());
    }
  });
  console.log(`${FAST_CLICKS - steps.length} of ${FAST_CLICKS} clicks lost at five a second`);
} finally {
  program.kill();
  await stop();
}
process.exit();

/** Presses the button of the other program; answers when. */
function click(): number {
  input.FakeInput(MOVE, 0, 0, connection.root, SAVE_BUTTON.x, SAVE_BUTTON.y);
  input.FakeInput(PRESS, LEFT, 0, connection.root, 0, 0);
  input.FakeInput(RELEASE, LEFT, 0, connection.root, 0, 0);
  return Date.now();
}

/** Captures what `work` does into a new guide; answers when each step was stored. */
async function capture(work: () => Promise<void>): Promise<number[]> {
  const guideId = await page.evaluate(async () => {
    const { id } = await api.guides.create({ title: 'Customers' });
    await api.capture.start(id, { area: 'screen', region: null });
    return id;
  });
  await work();
  const steps = await page.evaluate(async (id) => {
    await api.capture.finish();
    return api.steps.list(id);
  }, guideId);
  return steps.map((step) => Date.parse(step.createdAt));
}

/** A step's scan with blurring, through the application, against one plain recognition of the same screen. */
async function compareScan(): Promise<void> {
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
  const screens = await sampleScreens(browser, SCANS + 1);
  await browser.close();
  const recognition = new Recognition();
  const file = join(tmpdir(), `dovra-bench-${process.pid}.png`);
  const times = { scan: [] as number[], plain: [] as number[] };
  for (const screen of screens) {
    await writeFile(file, screen);
    const scanTime = await page.evaluate(async (bytes) => {
      const { id } = await api.guides.create({ title: 'Scanned' });
      const [step] = await api.steps.addImages(id, [new Uint8Array(bytes)], null);
      while (await api.steps.queuedScans(id)) await new Promise((resolve) => window.setTimeout(resolve, 50));
      const start = performance.now();
      await api.steps.scan([step!.id]);
      return performance.now() - start;
    }, Array.from(screen));
    const start = performance.now();
    await recognition.recognize(file, false);
    times.plain.push(performance.now() - start);
    times.scan.push(scanTime);
  }
  await Promise.all([recognition.close(), rm(file)]);
  // The first run starts the engines.
  const [app, bare] = [median(times.scan.slice(1)), median(times.plain.slice(1))];
  printTable([
    {
      '': 'Thorough scan; one plain recognition',
      'app (ms)': app.toFixed(0),
      'bare (ms)': bare.toFixed(0),
      ratio: (app / bare).toFixed(2),
    },
  ]);
}
