import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import { printTable } from './lib/compare';
import { startApp } from './lib/startApp';

const SECONDS = 60;

process.env.DISPLAY = (await startVirtualDisplay()).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
let folder = '';
const { page, pid, stop } = await startApp((userData) => {
  folder = userData;
});
const draft = join(folder, 'recordings/draft/recording.mp4');
const press = (name: string) =>
  page.getByRole('dialog').last().getByRole('button', { name, exact: true }).click();
const openRecorder = () => page.getByRole('button', { name: 'Record a video' }).click();
const ffmpeg = (args: string, path: string) =>
  execFileSync('ffmpeg', ['-v', 'error', ...args.split(' '), path]);

try {
  await openRecorder();
  await press('Entire screen');
  await press('Start recording');
  await page.getByText('Recording video').waitFor();
  // A screen that stands still yields fewer frames.
  await page.getByRole('timer').evaluate((clock) => {
    clock.animate({ rotate: ['0deg', '360deg'] }, { duration: 2000, iterations: Number.POSITIVE_INFINITY });
  });
  const memory: number[] = [];
  for (let part = 0; part < 4; part++) {
    await setTimeout(SECONDS * 250);
    memory.push(coreMemory());
  }
  await press('Stop and preview');
  const fresh = await untilPlayable();
  const count = '-v error -select_streams v -count_packets -show_entries stream=nb_read_packets -of csv=p=0';
  const frames = Number.parseInt(String(execFileSync('ffprobe', [...count.split(' '), draft])), 10);
  await discard();
  printTable([
    { '': `Frames in ${SECONDS} s`, Dovra: String(frames), aim: String(SECONDS * 30) },
    { '': 'Memory of the core every 15 s (MB)', Dovra: memory.map(Math.round).join(' '), aim: 'flat' },
    { '': 'From Stop to the preview (ms)', Dovra: fresh.toFixed(0) },
  ]);

  // Made up, with the recorder's bit rate and fragment length.
  const sample = join(folder, 'sample.mp4');
  const picture = '-f lavfi -i testsrc2=s=1280x720:r=30:d=2,noise=alls=20:allf=t -f lavfi -i sine=d=2';
  ffmpeg(`${picture} -preset ultrafast -b:v 5M -maxrate 5M -bufsize 1M -g 15 -c:a libopus`, sample);
  const rows = [];
  let shortest = 0;
  for (const seconds of [10, 600]) {
    mkdirSync(dirname(draft), { recursive: true });
    const fragmented = '-movflags frag_keyframe+empty_moov+default_base_moof+skip_trailer';
    ffmpeg(`-stream_loop ${seconds / 2 - 1} -i ${sample} -c copy ${fragmented}`, draft);
    await openRecorder();
    await press('Recover video');
    const playable = await untilPlayable();
    shortest ||= playable;
    rows.push({
      '': `Preview of ${seconds} s (${(statSync(draft).size / 2 ** 20).toFixed(0)} MB)`,
      'playable (ms)': playable.toFixed(0),
      ratio: (playable / shortest).toFixed(2),
      'jump to the end (ms)': (await jumpToEnd()).toFixed(0),
    });
    await discard();
  }
  printTable(rows);
} finally {
  await stop();
}
process.exit();

async function untilPlayable(): Promise<number> {
  const start = performance.now();
  await page.waitForFunction(() => (document.querySelector('video')?.readyState ?? 0) >= 3, null, {
    timeout: 120_000,
  });
  return performance.now() - start;
}

function jumpToEnd(): Promise<number> {
  return page.locator('video').evaluate(async (video: HTMLVideoElement) => {
    const start = performance.now();
    video.currentTime = video.duration - 1;
    await new Promise((resolve) => video.addEventListener('seeked', resolve));
    return performance.now() - start;
  });
}

async function discard(): Promise<void> {
  await press('Discard');
  await press('Discard recording');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
}

function coreMemory(): number {
  return Number(/^VmRSS:\s*(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))![1]) / 1024;
}
