import type { Caller, WebContents } from '@platform';
import { expect, test, vi } from 'vitest';
import { guardedOperation } from './ipc';

const MAIN_PAGE = 1;
const checks = {
  trusted: (address: string | undefined) => address === 'app',
  mainContentsId: () => MAIN_PAGE,
};

function caller(url: string | null, { id = MAIN_PAGE, isTop = true } = {}): Caller {
  return { sender: { id } as WebContents, frame: url === null ? null : { url, isTop } };
}

test('an operation runs for app pages only', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const run = vi.fn((a: number, b: number) => a + b);
  const call = guardedOperation('math:add', run, false, checks);
  expect(await call(caller('app', { id: 2, isTop: false }), 1, 2)).toBe(3);
  for (const stranger of [caller('vl-preview://preview/1'), caller(null)])
    await expect(call(stranger, 1, 2)).rejects.toThrow('Not allowed');
  expect(run).toHaveBeenCalledTimes(1);
  expect(log.mock.calls.flat()).toEqual([
    '[ipc] math:add refused: not called from an app page (vl-preview://preview/1)',
    '[ipc] math:add refused: not called from an app page (unknown)',
  ]);
});

test('recording is for the top frame of the main window alone', async () => {
  const call = guardedOperation('recording:clicks', () => 'clicks', true, checks);
  expect(await call(caller('app'))).toBe('clicks');
  for (const other of [caller('app', { id: 2 }), caller('app', { isTop: false }), caller(null)])
    await expect(call(other)).rejects.toThrow('Recording is only available in the main app window.');
});

test('a failure is logged whole, and reaches the page as a sentence', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const full = Object.assign(new Error('write'), { code: 'ENOSPC' });
  const fail = (error: Error) =>
    guardedOperation('guides:create', () => Promise.reject(error), false, checks)(caller('app'));
  await expect(fail(full)).rejects.toThrow('Your disk is full. Free some space and try again.');
  expect(log).toHaveBeenCalledWith('[ipc] guides:create failed:', full);
  await expect(fail(new Error('Guide not found: x'))).rejects.toThrow('Guide not found: x');
});
