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

test('a save keeps what an approval wrote meanwhile, and a text that is being typed stays', async () => {
  let stored = sop;
  const { update, now } = studio(async () => ({ settings: { sop: stored } }));
  update.mockImplementation(async (_, { settings }) => {
    stored = settings.sop;
  });
  await now().load();
  now().setSopPatch({ owner: 'A' });
  stored = { ...sop, approver: 'Ann' };
  await now().load();
  expect(now().sop).toEqual({ ...sop, approver: 'Ann', owner: 'A' });

  const reading = now().load();
  now().setSopPatch({ owner: 'An' });
  now().flush();
  await reading;
  const saved = { ...sop, approver: 'Ann', owner: 'An' };
  expect([now().sop, stored]).toEqual([saved, saved]);
});
