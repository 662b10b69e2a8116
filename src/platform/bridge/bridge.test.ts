import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { Desktop } from '../../../test/e2e/desktop';
import { EnginePage, startPageEngine } from '../../../test/support/enginePage';
import type { Caller } from '../types';
import { ipcMain } from './ipcMain';

let desktop: Desktop;
let page: EnginePage;
const heard: unknown[] = [];

beforeAll(async () => {
  desktop = await startPageEngine();
  ipcMain.handle('same', (_, value) => value);
  ipcMain.handle('ends', (_, bytes: Uint8Array) => [bytes.length, bytes[0], bytes.at(-1)]);
  ipcMain.handle('fail', () => {
    throw Object.assign(new Error('The disk is full.'), { code: 'ENOSPC' });
  });
  ipcMain.handle('caller', ({ sender, frame }: Caller) => [sender.id, frame?.url, frame?.isTop]);
  ipcMain.handle('tick', ({ sender }: Caller, count) => sender.send('tick', count));
  ipcMain.handle('note', (_, what) => void heard.push(what));
  ipcMain.on('note', (_, what) => heard.push(what instanceof Uint8Array ? what.length : what));
  page = await EnginePage.open(desktop);
});

test('values come back as they were sent', async () => {
  const kinds = await page.run(async () => {
    const value = {
      at: new Date(5),
      none: undefined,
      pages: [new Uint8Array([1, 2]), new Float32Array([0.5])],
    };
    const back = (await core.invoke('same', value)) as typeof value;
    return [back.at.getTime(), 'none' in back, back.pages[0], back.pages[1]];
  });
  expect(kinds).toStrictEqual([5, true, new Uint8Array([1, 2]), new Float32Array([0.5])]);
});

test('whole recordings and long texts cross both ways', async () => {
  const [there, back, text] = await page.run(async () => {
    const bytes = new Uint8Array(30 << 20).fill(7);
    bytes[bytes.length - 1] = 9;
    const echo = (await core.invoke('same', bytes)) as Uint8Array;
    const long = 'ü'.repeat(3 << 20);
    return [
      await core.invoke('ends', bytes),
      [echo.length, echo[0], echo.at(-1)],
      (await core.invoke('same', long)) === long,
    ];
  });
  expect(there).toEqual([30 << 20, 7, 9]);
  expect(back).toEqual([30 << 20, 7, 9]);
  expect(text).toBe(true);
});

test('messages of a page are taken in the order sent, large ones too', async () => {
  await page.run(async () => {
    core.send('note', new Uint8Array(5 << 20));
    core.send('note', 'then this');
    await core.invoke('note', 'last');
  });
  expect(heard).toEqual([5 << 20, 'then this', 'last']);
});

test('a page that sends a last message closes, and stays until the bytes that it has sent are here', async () => {
  heard.length = 0;
  const last = await EnginePage.open(desktop);
  await last.run(() => window.addEventListener('beforeunload', () => core.send('note', 'saved')));
  expect(await last.window.requestClose()).toBe(true);
  expect(heard.splice(0)).toEqual(['saved']);
  await page.run(() => {
    window.addEventListener('beforeunload', () => core.send('note', new Uint8Array(5 << 20)), { once: true });
  });
  expect(await page.window.requestClose()).toBe(false);
  await expect.poll(() => heard).toEqual([5 << 20]);
});

test('a failure carries the core’s sentence and nothing else', async () => {
  const failure = await page.run(() => core.invoke('fail').catch((error) => [error.message, error.code]));
  expect(failure).toEqual(['The disk is full.', undefined]);
});

test('functions of the bridge script answer and fail at once', async () => {
  const [thrown, ticks] = await page.run(async () => {
    const ticks: unknown[] = [];
    const stop = core.on('tick', (payload) => ticks.push(payload));
    await core.invoke('tick', 1);
    stop();
    await core.invoke('tick', 2);
    try {
      core.on('', () => {});
      return ['nothing', ticks];
    } catch (error) {
      return [(error as Error).message, ticks];
    }
  });
  expect(thrown).toBe('Which channel?');
  expect(ticks).toEqual([1]);
});

test('the engine tells who calls, and which file on disk the page holds', async () => {
  const { id } = page.window.webContents;
  expect(await page.run(() => core.invoke('caller'))).toEqual([
    id,
    expect.stringMatching(/^file:.*\/pages\/index\.html#\/start$/),
    true,
  ]);

  const path = join(desktop.folder, 'Größe.dovra');
  writeFileSync(path, '');
  expect(await page.run(() => core.pathForFile(new File(['made here'], 'a.txt')))).toBe('');
  await page.run(() => {
    document.body.append(Object.assign(document.createElement('input'), { type: 'file' }));
  });
  await page.choose(path);
  expect(await page.run(() => core.pathForFile(document.querySelector('input')!.files![0]!))).toBe(path);
});
