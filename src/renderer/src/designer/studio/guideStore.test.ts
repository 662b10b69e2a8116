import { emptySop } from '@shared/export/sop';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createGuideStore } from './guideStore';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const sop = { ...emptySop, docNumber: 'SOP-7' };

function studio(get: () => Promise<unknown>) {
  const update = vi.fn();
  vi.stubGlobal('api', { guides: { get, update }, steps: { list: async () => [] } });
  return { update, now: createGuideStore('guide').getState };
}

test('nothing is saved before the guide is read, or after reading failed', async () => {
  const { update, now } = studio(() => Promise.reject(new Error('Locked')));
  now().setSopPatch({ owner: 'A' });
  await now().load();
  now().setSopPatch({ owner: 'An' });
  vi.runAllTimers();
  expect(now().status).toBe('failed');
  expect(update).not.toHaveBeenCalled();
});

test('quick edits are one save of the whole record, and closing sends a waiting one', async () => {
  const { update, now } = studio(async () => ({ settings: { sop } }));
  await now().load();
  for (const owner of ['A', 'An']) {
    now().setSopPatch({ owner });
    vi.advanceTimersByTime(399);
  }
  vi.advanceTimersByTime(1);
  now().flush();
  now().setSopPatch({ owner: 'Ana' });
  now().flush();
  expect(update.mock.calls).toEqual(
    ['An', 'Ana'].map((owner) => ['guide', { settings: { sop: { ...sop, owner } } }]),
  );
});
