import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import { DB_FILE, openDatabase } from '../src/main/db/database';
import { migrate } from '../src/main/db/migrations';
import { median, printTable } from './lib/compare';
import { fillLibrary } from './lib/filledLibrary';
import { startApp } from './lib/startApp';

/** A notch of the wheel moves the page by so many pixels. */
const NOTCH = 60;
const NOTCHES = 200;

/** In the page: when each frame began, in ms. */
declare const frameTimes: number[];

process.env.DISPLAY = (await startVirtualDisplay()).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
const { page, stop } = await startApp((userData) => {
  const folder = join(userData, 'data');
  mkdirSync(folder);
  const db = openDatabase(join(folder, DB_FILE));
  migrate(db);
  fillLibrary(db);
  db.close();
});

try {
  await page.mouse.move(700, 500);
  const scroll = async (notch: number) => {
    for (let turned = 0; turned < NOTCHES; turned += 1) await page.mouse.wheel(0, notch);
  };
  await scroll(NOTCH);

  const still = await framesDuring(() => page.waitForTimeout(3000));
  const scrolling = await framesDuring(async () => {
    await scroll(NOTCH);
    await scroll(-NOTCH);
  });
  printTable([row('Nothing moves', still), row('Scrolling through 2,000 guides', scrolling)]);
} finally {
  await stop();
}
process.exit();

/** The times between the page's frames, in ms. */
async function framesDuring(action: () => Promise<unknown>): Promise<number[]> {
  await page.evaluate(() => {
    const times: number[] = [];
    Object.assign(window, { frameTimes: times });
    const note = (time: number) => {
      times.push(time);
      if (frameTimes === times) requestAnimationFrame(note);
    };
    requestAnimationFrame(note);
  });
  await action();
  const times = await page.evaluate(() => frameTimes);
  return times.slice(1).map((time, place) => time - times[place]!);
}

function row(name: string, times: number[]): Record<string, string> {
  const usual = median(times);
  const late = times.filter((time) => time > usual * 1.5).length;
  return {
    '': name,
    'median frame (ms)': usual.toFixed(1),
    'slowest (ms)': Math.max(...times).toFixed(1),
    'late frames': `${((100 * late) / times.length).toFixed(1)} %`,
  };
}
