import { emptySop } from '@shared/export/sop';
import type { GuidePatch } from '@shared/library';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createGuideStore } from './guideStore';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function studio() {
  const get = vi.fn(async () => ({ settings: { sop: { ...emptySop, docNumber: 'SOP-7' } } }));
  const update = vi.fn(async (_id: string, _patch: GuidePatch) => {});
  vi.stubGlobal('api', { guides: { get, update }, steps: { list: async () => [] } });
  const now = createGuideStore('guide').getState;
  return { get, update, now, type: (owner: string) => now().editSop({ owner }) };
}

test('nothing is saved before the guide is read, or after reading failed', async () => {
  const { get, update, now, type } = studio();
  get.mockRejectedValue(new Error('Locked'));
  type('A');
  await now().load();
  type('An');
  vi.runAllTimers();
  expect(now().status).toBe('failed');
  expect(update).not.toHaveBeenCalled();
});

test('quick edits are one save of what they changed, and closing sends a waiting one', async () => {
  const { update, now, type } = studio();
  await now().load();
  for (const owner of ['A', 'An']) {
    type(owner);
    vi.advanceTimersByTime(399);
  }
  vi.advanceTimersByTime(1);
  now().flush();
  type('Ana');
  now().flush();
  expect(update.mock.calls).toEqual(
    ['An', 'Ana'].map((owner) => ['guide', { settings: { sop: { owner } } }]),
  );
});

test('a save that failed goes out with the next one, as the fields stand by then', async () => {
  const { update, now, type } = studio();
  await now().load();
  update.mockRejectedValueOnce(new Error('Disk full'));
  type('A');
  await vi.runAllTimersAsync();
  type('An');
  now().editSop({ purpose: 'Tea' });
  await vi.runAllTimersAsync();
  expect(update.mock.lastCall).toEqual(['guide', { settings: { sop: { owner: 'An', purpose: 'Tea' } } }]);
});
