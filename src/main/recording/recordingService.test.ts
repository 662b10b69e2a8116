import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import type { AppWindow, Caller, CaptureSource } from '@platform';
import { afterEach, expect, test, vi } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { ClickRecorder } from './clickRecorder';
import { RecordingDraft } from './recordingDraft';
import { RecordingService } from './recordingService';

const WEEK_MS = 7 * 24 * 3_600_000;
const caller = (id: number, isTop = true) => ({ sender: { id }, frame: { isTop } }) as Caller;
const MAIN_PAGE = caller(1);

afterEach(() => void vi.useRealTimers());

function setUp() {
  vi.useFakeTimers({ toFake: ['Date'] });
  const root = testFolder();
  const desktop = { title: 'Editor', capturing: false, pageGone: () => {} };
  const webContents = {
    id: 1,
    on: (_: string, listener: () => void) => {
      desktop.pageGone = listener;
    },
  };
  const source = (id: string, name: string): CaptureSource => ({ id, name, kind: 'window', thumbnail: '' });
  const service = new RecordingService({
    draft: new RecordingDraft(root, 10),
    clicks: new ClickRecorder({ start: async () => {}, stop: async () => {} }),
    window: () => ({ webContents, getMediaSourceId: () => 'own' }) as unknown as AppWindow,
    canStart: () => !desktop.capturing,
    getSources: async () => [source('own', 'Dovra'), source('editor', desktop.title)],
    frameOf: () => ({ kind: 'window', handle: 2 }),
    chooseFile: async ({ defaultPath }) => join(root, defaultPath),
  });
  const { api } = service;
  const prepare = async (mime = 'video/webm') => {
    await api.sources();
    await api.prepare('editor', mime);
  };
  const record = async (text: string) => {
    await prepare();
    service.sourceFor(MAIN_PAGE);
    api.append(Buffer.from(text));
  };
  return { root, desktop, service, api, prepare, record };
}

test('only a listed, unchanged source is prepared, and not during a capture', async () => {
  const { api, desktop, prepare } = setUp();
  expect((await api.sources()).map(({ id }) => id)).toEqual(['editor']);
  await expect(api.prepare('own', 'video/mp4')).rejects.toThrow('Choose a screen or window');
  desktop.title = 'Bank';
  await expect(api.prepare('editor', 'video/mp4')).rejects.toThrow('has changed');
  await expect(prepare('video/mp4; codecs=avc1')).rejects.toThrow('Unsupported recording format.');
  desktop.capturing = true;
  await expect(prepare()).rejects.toThrow('Finish guide capture');
});

test.each([
  ['the main page', MAIN_PAGE, 15_000, { sourceId: 'editor' }],
  ['a late request', MAIN_PAGE, 15_001, null],
  ['an overlay', caller(2), 0, null],
  ['a frame in the main page', caller(1, false), 0, null],
])('the grant is used up by %s', async (_, asking, delay, answer) => {
  const { service, api, prepare } = setUp();
  expect(service.sourceFor(MAIN_PAGE)).toBeNull();
  await prepare();
  expect(() => api.append(Buffer.from('a'))).toThrow('Start screen recording first.');
  vi.advanceTimersByTime(delay);
  expect(service.sourceFor(asking)).toEqual(answer);
  expect(service.sourceFor(MAIN_PAGE)).toBeNull();
});

test('what fits the limit is previewed under one address, saved under a safe name and discarded', async () => {
  const { root, service, api, record } = setUp();
  await record('video');
  expect(() => api.append(Buffer.from('beyond'))).toThrow('2 GB limit');
  await expect(api.save('x')).rejects.toThrow('Stop and preview');
  const { url } = await api.finish();
  const status = (address: string) => service.servePreview(new Request(address, { method: 'HEAD' })).status;
  expect([status(url), status(`${url}?x`)]).toEqual([200, 404]);
  expect(await api.save('../a:b')).toBe(join(root, '.. a b.webm'));
  const saved = (await api.save('  '))!;
  expect(readFileSync(saved, 'utf8')).toBe('video');
  writeFileSync(join(root, 'new'), '');
  expect(statSync(saved).mode).toBe(statSync(join(root, 'new')).mode);
  api.discard();
  expect([status(url), existsSync(join(root, 'draft'))]).toEqual([404, false]);
});

test('a recording whose page is gone waits for seven days, and no new one replaces it', async () => {
  const { root, desktop, service, api, prepare, record } = setUp();
  await record('video');
  desktop.pageGone();
  await expect(prepare()).rejects.toThrow('Save or discard your current recording first.');
  vi.advanceTimersByTime(WEEK_MS);
  expect(await api.recover()).toMatchObject({ bytes: 5, recovered: true });
  expect(String(await api.bytes())).toBe('video');
  api.preserve();
  vi.advanceTimersByTime(1);
  service.checkRetention();
  expect(readdirSync(root)).toEqual([]);
});

test('an empty recording leaves no draft', async () => {
  const { root, api, prepare } = setUp();
  await prepare();
  expect(() => api.finish()).toThrow('The recording is empty.');
  api.preserve();
  expect(readdirSync(root)).toEqual([]);
});

test('nothing is read or deleted through a linked draft folder', () => {
  const { root, api } = setUp();
  mkdirSync(join(root, 'other'));
  writeFileSync(join(root, 'other/recording.mp4'), 'theirs');
  symlinkSync('other', join(root, 'draft'));
  for (const operation of [api.recovery, api.discard]) expect(operation).toThrow('not safe to use');
  expect(readdirSync(join(root, 'other'))).toEqual(['recording.mp4']);
});
