import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { AiProvider } from '../support/aiProvider';
import { App } from './app';
import { Desktop, whenFileEnds } from './desktop';
import { makeGuide } from './guides';

const RENDERING = { timeout: 120_000 };

let desktop: Desktop;
let page: Page;

const dialog = () => page.getByRole('dialog', { name: 'Export guide' });
const button = (name: string) => dialog().getByRole('button', { name, exact: true });
const run = (program: string, ...args: string[]) => execFileSync(program, args, { maxBuffer: 2 ** 26 });
const streams = (path: string) =>
  JSON.parse(run('ffprobe', '-v', 'error', '-show_streams', '-of', 'json', path).toString()).streams;

/** One click on a picture whose only red is a secret, covered, next to the click. */
beforeAll(async () => {
  desktop = await Desktop.start();
  const app = App.start(desktop, { env: { VANTORELLE_EXPORT_DIR: join(desktop.folder, 'exports') } });
  page = await app.page();
  const screen = `<svg width="1280" height="720"><rect width="1280" height="720" fill="#fff"/>
    <rect x="460" y="280" width="120" height="40" fill="#f00"/></svg>`;
  const picture = (await sharp(Buffer.from(screen)).png().toBuffer()).toString('base64');
  const id = await makeGuide(page, 'Add a customer');
  await page.evaluate(
    async ([id, picture]) => {
      const bytes = Uint8Array.from(atob(picture), (letter) => letter.charCodeAt(0));
      const [pasted] = await api.steps.addImages(id, [bytes], null);
      const box = { x: 450, y: 270, width: 140, height: 60 };
      await api.steps.create(id, {
        title: 'Open the list',
        imagePath: pasted!.imagePath,
        click: { x: 400, y: 300 },
        annotations: [{ kind: 'blur', id: 'secret', mode: 'solid', reason: 'manual', ...box }],
      });
      await api.steps.trash([pasted!.id]);
      location.hash = `#/guide/${id}`;
    },
    [id, picture] as const,
  );
  await page.getByRole('button', { name: 'Export', exact: true }).click();
}, RENDERING.timeout);

/** Whether any frame holds a red pixel. */
function showsSecret(path: string): boolean {
  const rgb = run(
    'ffmpeg',
    '-v',
    'error',
    '-i',
    path,
    '-s',
    '160x90',
    '-pix_fmt',
    'rgb24',
    '-f',
    'rawvideo',
    '-',
  );
  return rgb.some((red, at) => at % 3 === 0 && red - rgb[at + 1]! > 100);
}

async function renderAndSave(save: string): Promise<string> {
  await button('Render preview').click();
  await button(save).click(RENDERING);
  return (await dialog().getByText('Exported to ').innerText()).replace('Exported to ', '');
}

test('a GIF is reviewed, saved and discarded', RENDERING, async () => {
  await dialog().getByRole('radio', { name: 'GIF' }).check({ force: true });
  const path = await renderAndSave('Save GIF');
  expect(showsSecret(path)).toBe(false);
  expect(run('gifsicle', '--info', path).toString()).toMatch(
    /6 images\s+logical screen 800x522.*loop forever/s,
  );
  await dialog().getByText('800 × 522 · 5.2s per loop').waitFor();
  await desktop.screenshot('export-gif');
  await button('Discard preview').click();
  await button('Render preview').waitFor();
});

test('a video keeps the window open until it is cancelled, and is silent by default', RENDERING, async () => {
  await dialog().getByRole('radio', { name: 'Video' }).check({ force: true });
  await button('Render preview').click();
  await dialog().getByText('Rendering video…').waitFor();
  await desktop.toWindow('Dovra', 'windowactivate', '--sync');
  await desktop.press('alt+F4');
  await page.getByText('This is still running.').waitFor();
  // The second click of a double click leaves the dialog open.
  await button('Cancel').hover();
  for (const clickCount of [1, 2]) {
    await page.mouse.down({ clickCount });
    await page.mouse.up({ clickCount });
    await button('Cancel').waitFor({ state: 'detached' });
  }

  const path = await renderAndSave('Save video');
  expect(streams(path)).toMatchObject([{ profile: 'High', width: 1920, height: 1080, nb_frames: '317' }]);
  expect(showsSecret(path)).toBe(false);
  const file = readFileSync(path);
  expect(file.indexOf('moov')).toBeLessThan(file.indexOf('mdat'));
  await dialog().getByText('0:11 · 1920 × 1080').waitFor();
  await desktop.screenshot('export-video');
});

test('a failing voice is told; a working one is heard where each scene begins', RENDERING, async () => {
  await dialog().getByRole('radio', { name: 'Video' }).check({ force: true });
  await dialog().getByRole('combobox', { name: 'Resolution' }).selectOption('720');
  await dialog().getByRole('combobox', { name: 'Voiceover' }).selectOption('ai');
  await button('Render preview').click();
  await page.getByText('offer AI voices').waitFor();

  const provider = await new AiProvider().start();
  whenFileEnds(() => provider.close());
  const tone = join(desktop.folder, 'tone.wav');
  run('sox', '-n', '-r', '24000', '-b', '16', tone, 'synth', '3', 'sine', '440', 'vol', '0.5');
  await page.evaluate((ai) => api.settings.update({ ai }), provider.settings);
  await button('Render preview').click();
  await page.getByText('sound that Dovra could not read').waitFor();
  provider.speech = readFileSync(tone);
  const path = await renderAndSave('Save video');
  expect(streams(path)[1]).toMatchObject({
    codec_name: 'aac',
    profile: 'LC',
    channels: 1,
    sample_rate: '48000',
  });

  const sound = run('ffmpeg', '-v', 'error', '-i', path, '-f', 's16le', '-');
  const starts: number[] = [];
  let lastHeard = -1;
  for (let at = 0; at < sound.length; at += 2) {
    if (Math.abs(sound.readInt16LE(at)) < 4000) continue;
    const time = at / 2 / 48_000;
    if (time - lastHeard > 0.5) starts.push(time);
    lastHeard = time;
  }
  expect(starts).toEqual([0.5, 4.8].map((time) => expect.closeTo(time, 1)));

  // What was spoken serves the next resolution too.
  expect(provider.received('POST */speech')).toHaveLength(3);
  await dialog().getByRole('combobox', { name: 'Resolution' }).selectOption('1080');
  await button('Render preview').click();
  await button('Save video').waitFor(RENDERING);
  expect(provider.received('POST */speech')).toHaveLength(3);
});
