import { request } from 'node:http';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import { StandInServer } from '../test/support/standInServer';
import { openBareDrawing } from './lib/bareDrawing';
import { median, printTable } from './lib/compare';
import { openExport } from './lib/openExport';
import { sampleScreens } from './lib/sampleScreens';
import { startApp } from './lib/startApp';

const STEPS = 50;
const RUNS = 3;

process.env.DISPLAY = (await startVirtualDisplay()).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
const peer = await new StandInServer().start();
peer.route('POST *', () => ({ id: 1, link: `${peer.origin}/page`, source_url: `${peer.origin}/picture` }));
const bare = await openBareDrawing();
const app = await startApp();

try {
  const { page } = app;
  await page.evaluate(async (site) => {
    await api.settings.update({ publish: { wordpress: { site, user: 'bench' } } });
    await api.publish.setSecret('wordpress', 'password');
  }, peer.origin);
  const screens = await sampleScreens(bare.browser, STEPS);
  const id = await openExport(app, screens);
  const steps = await page.evaluate((id) => api.steps.list(id), id);
  const drawAll = await bare.load(steps, screens);
  await page.getByRole('button', { name: 'WordPress' }).click();
  await page.frameLocator('iframe').locator('img').first().waitFor();

  const times = { app: [] as number[], bare: [] as number[] };
  for (let run = 0; run < RUNS; run += 1) {
    times.app.push(await page.evaluate(pressPublish));
    const bodies = peer.requests.splice(0).map(({ body }) => body);
    if (bodies.length !== STEPS + 1) throw new Error(`The peer got ${bodies.length} requests`);
    const start = performance.now();
    await drawAll();
    for (const body of bodies) await send(body);
    times.bare.push(performance.now() - start);
    peer.requests.length = 0;
  }
  const [appTime, bareTime] = [median(times.app), median(times.bare)];
  printTable([
    {
      '': `Publishing ${STEPS} screenshots`,
      'app (ms)': appTime.toFixed(0),
      'bare (ms)': bareTime.toFixed(0),
      ratio: (appTime / bareTime).toFixed(2),
    },
  ]);
} finally {
  await app.stop();
  await bare.browser.close();
}
process.exit();

/** Runs in the application's page: the time from the press until the button can be pressed again. */
async function pressPublish(): Promise<number> {
  const button = document.querySelector('.publish-footer .button-primary') as HTMLElement;
  const start = performance.now();
  button.click();
  do await new Promise((resolve) => setTimeout(resolve, 10));
  while (button.matches(':disabled'));
  return performance.now() - start;
}

function send(body: Buffer): Promise<void> {
  return new Promise((resolve, reject) => {
    request(peer.origin, { method: 'POST' }, (answer) => answer.resume().on('end', resolve))
      .on('error', reject)
      .end(body);
  });
}
