import { randomBytes } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startSessionBus, startVirtualDisplay } from '../scripts/lib/session.mjs';
import { median, printTable } from './lib/compare';
import { startApp } from './lib/startApp';

const MEGABYTES = 100;
const CALLS = 500;
const LARGE_CALLS = 5;

/** In the page: holds the video. */
declare const input: HTMLInputElement;

const folder = mkdtempSync(join(tmpdir(), 'dovra-bench-'));
process.env.VANTORELLE_EXPORT_DIR = folder;
process.env.DISPLAY = (await startVirtualDisplay()).display;
process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
const { page, pid, stop } = await startApp();

try {
  const roundTrip = await page.evaluate(async (calls) => {
    const times: number[] = [];
    for (let call = 0; call < calls; call += 1) {
      const start = performance.now();
      await api.app.version();
      times.push(performance.now() - start);
    }
    return times;
  }, CALLS);

  // A page reads only files that the person handed it.
  const video = join(folder, 'video.mp4');
  writeFileSync(video, randomBytes(MEGABYTES * 1e6));
  const devtools = await page.context().newCDPSession(page);
  const expression = `input = Object.assign(document.createElement('input'), { type: 'file' })`;
  const { result } = await devtools.send('Runtime.evaluate', { expression });
  await devtools.send('DOM.setFileInputFiles', { files: [video], objectId: result.objectId! });
  const before = peakMemory();
  const large = await page.evaluate(async (calls) => {
    const times = { answer: [] as number[], argument: [] as number[] };
    const path = await api.filePath(input.files![0]!);
    for (let call = 0; call < calls; call += 1) {
      const start = performance.now();
      const bytes = await api.transfer.readDocument(path);
      const received = performance.now();
      await api.export.saveImage(bytes, 'picture');
      times.answer.push(received - start);
      times.argument.push(performance.now() - received);
    }
    return times;
  }, LARGE_CALLS);

  const speed = (times: number[]) => (MEGABYTES / (median(times) / 1000)).toFixed(0);
  printTable([
    { '': 'Round trip of a call (ms)', Dovra: median(roundTrip).toFixed(2) },
    { '': `Answer of ${MEGABYTES} MB, read from a file (MB/s)`, Dovra: speed(large.answer) },
    { '': `Argument of ${MEGABYTES} MB, written to a file (MB/s)`, Dovra: speed(large.argument) },
    { '': 'Peak memory of the core before these (MB)', Dovra: before.toFixed(0) },
    { '': '… and after them (MB)', Dovra: peakMemory().toFixed(0) },
  ]);
} finally {
  await stop();
  rmSync(folder, { recursive: true });
}
process.exit();

function peakMemory(): number {
  const [, kilobytes] = /^VmHWM:\s*(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))!;
  return Number(kilobytes) / 1024;
}
