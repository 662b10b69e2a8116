import { execFileSync } from 'node:child_process';
import { appendFileSync, existsSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';

const SAVE = { x: 1050, y: 598 };

let desktop: Desktop;
let app: App;
let page: Page;

const inFolder = (name: string) => join(desktop.folder, name);
const draft = () => join(app.userData, 'recordings/draft/recording.mp4');
const press = (name: string) =>
  page.getByRole('dialog').last().getByRole('button', { name, exact: true }).click();
const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...args]);
const shownSeconds = async () => Number((await page.getByRole('timer').innerText()).slice(3));
const recordUntil = (seconds: number) => expect.poll(shownSeconds).toBeGreaterThanOrEqual(seconds);

async function startApp(): Promise<void> {
  const env = { HOME: desktop.folder, VANTORELLE_MICROPHONE_FILE: inFolder('tone.wav') };
  app = App.start(desktop, { env });
  page = await app.page();
}

async function record(tab: string, source: string, microphone = false): Promise<void> {
  await page.getByRole('button', { name: 'Record a video' }).click();
  await press(tab);
  await press(source);
  await page.getByLabel('Record microphone').setChecked(microphone);
  await desktop.screenshot(`recorder-${tab}`);
  await press('Start recording');
  await page.getByText('Recording video').waitFor();
}

/** Jumps to the preview's last second, and returns its length once the picture is there. */
function seekToEnd(): Promise<number> {
  return page.getByLabel('Screen recording preview').evaluate(async (video: HTMLVideoElement) => {
    const event = (name: string) => new Promise((resolve) => video.addEventListener(name, resolve));
    if (video.readyState === 0) await event('loadedmetadata');
    video.currentTime = video.duration - 1;
    await event('seeked');
    return video.duration;
  });
}

beforeAll(async () => {
  desktop = await Desktop.start();
  ffmpeg('-f', 'lavfi', '-i', 'sine=440:duration=30', inFolder('tone.wav'));
  await startApp();
});

test('a window is recorded with sound and clicks until it closes, then saved', async () => {
  const place = ['--posx=500', '--posy=300', '--width=600', '--height=300'];
  desktop.program('yad', '--form', '--title=ada@example.com', ...place, '--field=Name', '--button=Save:0');
  await expect.poll(() => app.labelAt(SAVE)).toBe('Save');
  await page.evaluate(() => api.settings.update({ capture: { redact: { enabled: true } } }));
  await record('Windows', 'ada@example.com', true);
  await desktop.toWindow('ada@example.com', 'windowactivate', '--sync');
  await recordUntil((await shownSeconds()) + 3);
  await desktop.click(SAVE, 3);
  await press('Pause');
  await desktop.toWindow('ada@example.com', 'windowactivate', '--sync');
  await desktop.click(SAVE, 3);
  await press('Resume');
  await desktop.toWindow('ada@example.com', 'windowactivate', '--sync');
  await recordUntil((await shownSeconds()) + 3);
  await desktop.click(SAVE);

  const length = await seekToEnd();
  await desktop.screenshot('recorder-preview');
  const log = (await page.evaluate(() => api.recording.clicks()))!;
  expect(log.clicks.map(({ button, element }) => `${button} ${element?.name}`)).toEqual([
    'right Save',
    'left Save',
  ]);
  expect(JSON.stringify(log)).not.toContain('ada@example.com');
  expect(Math.abs(log.duration - length)).toBeLessThan(1.5);

  await page.getByLabel('Video name').fill('New: customer');
  await press('Save video…');
  await desktop.confirmFileDialog('Save screen recording');
  await page.getByText('Screen recording saved').waitFor();
  await expect.poll(() => existsSync(draft())).toBe(false);
  const saved = inFolder('New  customer.mp4');
  const probe = ['-v', 'error', '-show_entries', 'stream=codec_name', '-of', 'csv=p=0', saved];
  expect(String(execFileSync('ffprobe', probe)).split(/\s+/)).toEqual(
    expect.arrayContaining(['h264', 'opus']),
  );
  ffmpeg('-y', '-ss', '2', '-i', saved, '-frames:v', '1', 'out/e2e/recorder-frame.png');
  const sound = ffmpeg('-i', saved, '-t', '2', '-ac', '1', '-ar', '8000', '-f', 's16le', '-');
  const samples = Array.from({ length: sound.length / 2 }, (_, index) => sound.readInt16LE(index * 2));
  const strength = (hertz: number) =>
    samples
      .slice(0, -40)
      .reduce((sum, sample, index) => sum + sample * samples[index + Math.round(8000 / hertz)]!, 0);
  // A tone matches itself one period later, and is its own opposite after half of one.
  expect([strength(440) > 0, strength(880) < 0]).toEqual([true, true]);
});

test('only a name that is cut off is told whole beside it', async () => {
  const name = 'A window name that has no room below its picture '.repeat(2).trim();
  const program = desktop.program('yad', `--title=${name}`, '--text=Hello');
  await desktop.toWindow(name, 'windowactivate', '--sync');
  await page.getByRole('button', { name: 'Record a video' }).click();
  await press('Windows');
  const tooltip = page.locator('.tooltip');
  await page.getByRole('button', { name }).hover();
  await expect.poll(() => tooltip.innerText()).toBe(name);
  await press('Screens');
  await page.getByRole('button', { name: 'Entire screen' }).hover();
  await page.waitForTimeout(1000);
  expect(await tooltip.count()).toBe(0);
  await press('Close');
  program.kill();
});

test('a recording outlives a refused quit and a crash, and plays though its end is torn', async () => {
  await record('Screens', 'Entire screen');
  const again = () => navigator.mediaDevices.getDisplayMedia().catch((error) => error.name);
  expect(await page.evaluate(again)).toBe('NotAllowedError');
  void app.quit();
  await recordUntil(5);
  await desktop.screenshot('recorder-recording');
  await expect.poll(() => statSync(draft()).size).toBeGreaterThan(0);
  app.kill();
  await app.ended;
  const whole = readFileSync(draft());
  appendFileSync(draft(), whole.subarray(whole.indexOf('moof') - 4).subarray(0, 1000));

  await startApp();
  await page.getByText('You have an unsaved recording').waitFor();
  await desktop.screenshot('recorder-recovery');
  await press('Recover video');
  expect(await seekToEnd()).toBeGreaterThan(2);
  await page.getByText(/^00:(0[2-9]|[1-5]\d) · .* MB · MP4 · Not saved yet$/).waitFor();

  await page.keyboard.press('Escape');
  await page.getByRole('dialog', { name: 'Discard recording?' }).waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => page.getByRole('dialog').count()).toBe(1);
  await press('Discard');
  await press('Discard recording');
  await expect.poll(() => existsSync(draft())).toBe(false);
});
