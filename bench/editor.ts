import { readFileSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import { median, printTable } from './lib/compare';
import { startApp } from './lib/startApp';

const SIZES = [10, 300];
const RUNS = 9;
const TYPED = 'open the settings of this printer and wait ';
const KEY_MS = 70;

/** In the page: how long each key took to show, in ms. */
declare const keyTimes: number[];

process.env.DISPLAY = (await startVirtualDisplay()).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
const { page, stop } = await startApp();

try {
  const picture = (await page.screenshot()).toString('base64');
  const guides: { id: string; size: number }[] = [];
  for (const size of SIZES) guides.push({ id: await addGuide(page, size, picture), size });

  await page.evaluate(watchKeys);
  const opening = new Map(guides.map(({ id }) => [id, [] as number[]]));
  const typing = new Map(guides.map(({ id }) => [id, [] as number[]]));
  // By turns, so that whatever else the machine does slows them alike. The first run loads the code.
  for (let run = 0; run <= RUNS; run += 1) {
    for (const { id, size } of guides) {
      const time = await open(page, id);
      if (run > 0) opening.get(id)!.push(time);
      if (run % 3 === 1) typing.get(id)!.push(...(await typeInto(page, size / 2)));
    }
  }
  const memory = new Map<string, number>();
  for (const { id } of guides) {
    await page.reload();
    await open(page, id);
    await setTimeout(2000);
    memory.set(id, await memoryOf(page));
  }

  const row = (name: string, figure: (id: string) => number) => {
    const [small, large] = guides.map(({ id }) => figure(id)) as [number, number];
    return {
      '': name,
      '10 steps': small.toFixed(0),
      '300 steps': large.toFixed(0),
      ratio: (large / small).toFixed(2),
    };
  };
  printTable([
    row('Opening until the first step is painted (ms)', (id) => median(opening.get(id)!)),
    row('Key to paint while typing in the middle (ms)', (id) => median(typing.get(id)!)),
    row('The slowest key in twenty (ms)', (id) => {
      const times = typing.get(id)!.sort((a, b) => a - b);
      return times[Math.floor(times.length * 0.95)]!;
    }),
    row('Memory of the page (MB)', (id) => memory.get(id)!),
  ]);
} finally {
  await stop();
}
process.exit();

function addGuide(page: Page, size: number, picture: string): Promise<string> {
  return page.evaluate(
    async ([size, picture]) => {
      const bytes = Uint8Array.from(atob(picture), (sign) => sign.charCodeAt(0));
      const { id } = await api.guides.create({ title: `${size} steps` });
      const steps = await api.steps.addImages(id, Array(size).fill(bytes), null);
      for (const [place, step] of steps.entries()) {
        await api.steps.update(step.id, {
          title: `Click “Button ${place + 1}”`,
          description: `<p>The window shows <strong>all ${place} accounts</strong> of the customer.</p>`,
        });
      }
      return id;
    },
    [size, picture] as const,
  );
}

/** Answers how long it takes until the first step stands on the screen. */
async function open(page: Page, id: string): Promise<number> {
  await page.evaluate(() => {
    location.hash = '/';
  });
  await page.getByRole('table').waitFor();
  // The library reads its lists again after every change.
  await setTimeout(300);
  return page.evaluate(async (id) => {
    const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
    const start = performance.now();
    location.hash = `/guide/${id}`;
    while (!document.querySelector('[data-step-card]')) await frame();
    await frame();
    return performance.now() - start;
  }, id);
}

/** Types into the title of the step with this number; answers how long each key took to show. */
async function typeInto(page: Page, number: number): Promise<number[]> {
  await page
    .getByRole('treeitem')
    .nth(number - 1)
    .click();
  const title = page
    .getByRole('article', { name: `Step ${number}`, exact: true })
    .locator('[data-step-title]');
  await title.click();
  await page.evaluate(() => keyTimes.splice(0));
  await page.keyboard.type(TYPED, { delay: KEY_MS });
  await setTimeout(1200);
  return page.evaluate(() => keyTimes);
}

/** Runs in the page. */
function watchKeys(): void {
  const times: number[] = [];
  Object.assign(window, { keyTimes: times });
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = ({ data }) => times.push(performance.now() - data);
  // A message that is sent in a frame arrives right after it was painted.
  const listen = ({ timeStamp }: KeyboardEvent) => requestAnimationFrame(() => port2.postMessage(timeStamp));
  window.addEventListener('keydown', listen, true);
}

/** What the engine's page processes hold for themselves, after collecting garbage. */
async function memoryOf(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const browser = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
  const sizes = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(({ id }) => /^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, 'utf8'))?.[1]);
  return sizes.reduce((sum, size) => sum + Number(size), 0) / 1024;
}
