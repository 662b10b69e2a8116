import { setTimeout } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import type { Annotation } from '../src/shared/annotations';
import { DEFAULTS } from '../src/shared/annotations/drawingDefaults';
import { drawShape } from '../src/shared/annotations/drawShape';
import type { Size } from '../src/shared/geometry';
import { median, printTable } from './lib/compare';
import { startApp } from './lib/startApp';

const RUNS = 5;
const MOVES = 40;
const SMALL = { width: 800, height: 600 };
const LARGE = { width: 3840, height: 2160 };
const TOOLS = ['rect', 'arrow', 'badge', 'ellipse', 'highlight', 'blur', 'stamp', 'keys'] as const;

/** In the page: how long each pointer move took to show, in ms. */
declare const moveTimes: number[];

process.env.DISPLAY = (await startVirtualDisplay()).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
const { page, stop } = await startApp();

try {
  await page.evaluate(watchMoves);
  const dragged = [await addGuide(page, 1, SMALL, 1), await addGuide(page, 1, LARGE, 50)];
  const opened = [await addGuide(page, 10, SMALL, 1), await addGuide(page, 300, SMALL, 1)];
  const moves: number[][] = [[], []];
  const openings: number[][] = [[], []];
  // By turns, so that whatever else the machine does slows them alike. The first run loads the code.
  for (let run = 0; run <= RUNS; run += 1) {
    for (const side of [0, 1]) {
      const time = await openEditor(page, opened[side]!);
      if (run > 0) openings[side]!.push(time);
      if (run % 2 === 0) continue;
      await openEditor(page, dragged[side]!);
      moves[side]!.push(...(await dragMark(page)));
    }
  }
  const row = (name: string, times: number[][]) => {
    const [small, large] = times.map(median) as [number, number];
    return {
      '': name,
      'small (ms)': small.toFixed(1),
      'large (ms)': large.toFixed(1),
      ratio: (large / small).toFixed(2),
    };
  };
  printTable([
    row('Pointer move to paint: 1 mark on 800 × 600, 50 on 4K', moves),
    row('Opening the image editor: 10 screenshots, 300', openings),
  ]);
} finally {
  await stop();
}
process.exit();

/** In rows of ten; the first is a rectangle. */
function marksOn(image: Size, count: number): Annotation[] {
  return Array.from({ length: count }, (_, place) => {
    const start = { x: 100 + (place % 10) * 360, y: 100 + Math.floor(place / 10) * 400 };
    const end = { x: start.x + 240, y: start.y + 140 };
    const tool = TOOLS[place % TOOLS.length]!;
    return drawShape({
      tool,
      start,
      end,
      shift: false,
      defaults: DEFAULTS,
      image,
      existing: [],
      dragged: true,
    })!;
  });
}

async function addGuide(page: Page, steps: number, image: Size, marks: number): Promise<string> {
  const screen = (await page.screenshot()).toString('base64');
  return page.evaluate(
    async ([screen, steps, { width, height }, annotations]) => {
      const tile = await createImageBitmap(
        new Blob([Uint8Array.from(atob(screen), (sign) => sign.charCodeAt(0))]),
      );
      const context = new OffscreenCanvas(width, height).getContext('2d')!;
      context.fillStyle = context.createPattern(tile, 'repeat')!;
      context.fillRect(0, 0, width, height);
      const bytes = new Uint8Array(await (await context.canvas.convertToBlob()).arrayBuffer());
      const { id } = await api.guides.create({ title: `${steps} screenshots` });
      const [first] = await api.steps.addImages(id, Array(steps).fill(bytes), null);
      await api.steps.setImageEdits(first!.id, { annotations, crop: null });
      return id;
    },
    [screen, steps, image, marksOn(image, marks)] as const,
  );
}

/** Returns how long it takes from the press on "Edit" until the screenshot is painted. */
async function openEditor(page: Page, id: string): Promise<number> {
  await page.evaluate((id) => {
    location.hash = `/guide/${id}`;
  }, id);
  await page.locator(`[data-step-card] image[href*="${id}"]`).first().waitFor({ state: 'attached' });
  await setTimeout(500);
  return page
    .getByRole('button', { name: 'Edit', exact: true })
    .first()
    .evaluate(async (button: HTMLElement) => {
      const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
      const start = performance.now();
      button.click();
      while (!document.querySelector('[data-annotate-canvas] svg')) await frame();
      await frame();
      return performance.now() - start;
    });
}

async function dragMark(page: Page): Promise<number[]> {
  await setTimeout(500);
  const { x, y } = (await page
    .locator('[data-annotate-canvas] [data-kind=rect] rect')
    .first()
    .boundingBox())!;
  await page.mouse.move(x + 20, y + 20);
  await page.mouse.down();
  await page.evaluate(() => moveTimes.splice(0));
  for (let move = 1; move <= MOVES; move += 1) await page.mouse.move(x + 20 + move * 8, y + 20 + move * 5);
  await page.mouse.up();
  await page.keyboard.press('Control+z');
  return page.evaluate(() => moveTimes);
}

/** Runs in the page. */
function watchMoves(): void {
  const times: number[] = [];
  Object.assign(window, { moveTimes: times });
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = ({ data }) => times.push(performance.now() - data);
  // A message that is sent in a frame arrives right after it was painted.
  const listen = ({ timeStamp }: PointerEvent) => requestAnimationFrame(() => port2.postMessage(timeStamp));
  window.addEventListener('pointermove', listen, true);
}
