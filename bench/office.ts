import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import { openBareDrawing } from './lib/bareDrawing';
import { median, printTable } from './lib/compare';
import { openExport } from './lib/openExport';
import { peakMemory } from './lib/peakMemory';
import { sampleScreens } from './lib/sampleScreens';
import { startApp } from './lib/startApp';

const STEPS = 100;
const RUNS = 3;

const folder = mkdtempSync(join(tmpdir(), 'dovra-bench-'));
process.env.VANTORELLE_EXPORT_DIR = folder;
process.env.DISPLAY = (await startVirtualDisplay()).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
const bare = await openBareDrawing();
const app = await startApp();

try {
  const { page } = app;
  const screens = await sampleScreens(bare.browser, STEPS);
  const id = await openExport(app, screens);
  const drawAll = await bare.load(await page.evaluate((id) => api.steps.list(id), id), screens);

  const rows = [];
  for (const format of ['PowerPoint', 'Word']) {
    const times = { app: [] as number[], bare: [] as number[] };
    await page.getByRole('radio', { name: format }).check({ force: true });
    await page
      .locator(format === 'Word' ? '.preview-view canvas' : '.preview-view iframe')
      .first()
      .waitFor();
    for (let run = 0; run < RUNS; run += 1) {
      times.app.push(await page.getByRole('button', { name: `Export ${format}` }).evaluate(timePress));
      await page.getByText('Exported to ').waitFor();
      const start = performance.now();
      await drawAll();
      times.bare.push(performance.now() - start);
    }
    const [appTime, bareTime] = [median(times.app), median(times.bare)];
    rows.push({
      '': `${format} of ${STEPS} screenshots`,
      'app (ms)': appTime.toFixed(0),
      'bare (ms)': bareTime.toFixed(0),
      ratio: (appTime / bareTime).toFixed(2),
      "page's peak so far (MB)": String(await peakMemory(page.context().browser()!)),
    });
  }
  printTable(rows);
} finally {
  await app.stop();
  await bare.browser.close();
  rmSync(folder, { recursive: true, force: true });
}
process.exit();

/** Runs in the application's page: the time from the press until the export has ended. */
async function timePress(button: HTMLElement): Promise<number> {
  const start = performance.now();
  button.click();
  for (const disabled of [true, false])
    while (button.matches(':disabled') !== disabled) await new Promise((resolve) => setTimeout(resolve, 10));
  return performance.now() - start;
}
