import { setTimeout } from 'node:timers/promises';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import { AiProvider } from '../test/support/aiProvider';
import { printTable } from './lib/compare';
import { startApp } from './lib/startApp';

const STEPS = 30;
const ANSWER_MS = 1000;

process.env.DISPLAY = (await startVirtualDisplay()).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
const provider = await new AiProvider().start();
provider.answer = () =>
  setTimeout(ANSWER_MS, '{"title": "Open the list", "description": "", "alt": "A list"}');
const { page, stop } = await startApp();
try {
  await page.evaluate(
    async ([ai, count]) => {
      await api.settings.update({ ai });
      const { id } = await api.guides.create({ title: 'Bench' });
      const context = new OffscreenCanvas(1920, 1080).getContext('2d')!;
      for (let step = 0; step < count; step++) {
        context.fillStyle = '#fff';
        context.fillRect(0, 0, 1920, 1080);
        context.fillStyle = '#123';
        for (let row = 1; row < 54; row++)
          context.fillText(`Customer ${step}-${row} `.repeat(20), 20, row * 20);
        const png = await (await context.canvas.convertToBlob()).arrayBuffer();
        await api.steps.addImages(id, [new Uint8Array(png)], null);
      }
      window.location.hash = `/guide/${id}?write=1`;
    },
    [provider.settings, STEPS] as const,
  );
  const write = page.getByRole('button', { name: `Write ${STEPS} steps` });
  await write.hover();
  let start = performance.now();
  await write.click();
  await page.waitForFunction(
    () => document.querySelector('.ai-dialog [role=status]')?.textContent?.includes('ready'),
    null,
    { timeout: 120_000 },
  );
  const app = performance.now() - start;
  await page.getByText(`${STEPS} suggestions ready`).waitFor();

  const body = JSON.stringify({ max_tokens: 1, messages: [{ content: '' }, { content: '' }] });
  const request = { method: 'POST', headers: { 'content-type': 'application/json' }, body };
  start = performance.now();
  for (let answer = 0; answer < STEPS / 2; answer++)
    await (await fetch(`${provider.settings.baseUrl}/chat/completions`, request)).json();
  const bare = performance.now() - start;
  printTable([
    {
      '': `Writing ${STEPS} steps, beside ${STEPS / 2} answers in a row`,
      'app (ms)': app.toFixed(0),
      'bare (ms)': bare.toFixed(0),
      ratio: (app / bare).toFixed(2),
    },
  ]);
} finally {
  await stop();
  await provider.close();
}
