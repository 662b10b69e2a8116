import { spawn } from 'node:child_process';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import { findBrowser } from '../src/platform/engine/findBrowser';
import { median, printTable } from './lib/compare';
import { removeProfile } from './lib/removeProfile';

const PORT = 20_000 + (process.pid % 30_000);
const RUNS = 5;
/** By then every start is over. Looking earlier would slow it down, and pages remember when they were painted. */
const OVER_MS = 5000;

interface Painted {
  first: number;
  /** The largest thing on the page: in the application, a part of the library. */
  whole: number;
}

process.env.DISPLAY = (await startVirtualDisplay()).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;

const app: Painted[] = [];
const bare: Painted[] = [];
// By turns, so that whatever else the machine does slows them alike.
for (let run = 0; run < RUNS; run += 1) {
  app.push(await inNewFolder(startDovra));
  bare.push(await inNewFolder(startBrowser));
}

const row = (name: string, which: keyof Painted) => {
  const [appTime, bareTime] = [app, bare].map((runs) => median(runs.map((painted) => painted[which])));
  return {
    '': name,
    'Dovra (ms)': appTime!.toFixed(0),
    'browser with an empty page (ms)': bareTime!.toFixed(0),
    ratio: (appTime! / bareTime!).toFixed(2),
  };
};
printTable([row('From the command to a painted window', 'first'), row('… until the library shows', 'whole')]);
process.exit();

async function inNewFolder(start: (folder: string) => Promise<Painted>): Promise<Painted> {
  const folder = mkdtempSync(join(tmpdir(), 'dovra-bench-'));
  const painted = await start(folder);
  await removeProfile(folder);
  return painted;
}

function startDovra(folder: string): Promise<Painted> {
  const env = { VANTORELLE_USER_DATA: folder, VANTORELLE_DEVTOOLS_PORT: String(PORT) };
  return paintedBy(process.execPath, ['out/main/index.js'], '/renderer/index.html', env);
}

function startBrowser(folder: string): Promise<Painted> {
  const page = join(folder, 'empty.html');
  // Nothing at all would never count as painted.
  writeFileSync(page, '<p>.</p>');
  const args = [`--user-data-dir=${folder}`, `--remote-debugging-port=${PORT}`, '--no-first-run'];
  if (process.getuid?.() === 0) args.push('--no-sandbox', '--test-type');
  return paintedBy(findBrowser(), [...args, `--app=${pathToFileURL(page)}`], '/empty.html');
}

/** Starts the program, and answers how long its page took to be painted. */
async function paintedBy(command: string, args: string[], address: string, env = {}): Promise<Painted> {
  const startedAt = Date.now();
  const child = spawn(command, args, { env: { ...process.env, ...env }, stdio: 'ignore' });
  const ended = new Promise((resolve) => child.once('exit', resolve));
  await setTimeout(OVER_MS);
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${PORT}`);
  const pages = browser.contexts().flatMap((context) => context.pages());
  const { first, whole } = await paintTimes(pages.find((page) => page.url().includes(address))!);
  await browser.close();
  child.kill();
  await ended;
  return { first: first - startedAt, whole: whole - startedAt };
}

/** In milliseconds since 1970. */
function paintTimes(page: Page): Promise<Painted> {
  return page.evaluate(async () => {
    const last = (type: string) =>
      new Promise<number>((resolve) => {
        const take = (list: PerformanceObserverEntryList) => resolve(list.getEntries().at(-1)!.startTime);
        new PerformanceObserver(take).observe({ type, buffered: true });
      });
    return {
      first: performance.timeOrigin + (await last('paint')),
      whole: performance.timeOrigin + (await last('largest-contentful-paint')),
    };
  });
}
