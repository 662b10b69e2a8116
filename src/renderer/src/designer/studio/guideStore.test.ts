import { changedSop, emptySop } from '@shared/export/sop';
import type { GuidePatch } from '@shared/library';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createGuideStore } from './guideStore';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const sop = { ...emptySop, docNumber: 'SOP-7' };

/** A studio whose guide is stored as in the library. */
function studio(guide = { settings: { sop } }) {
  const get = vi.fn(async () => guide);
  const update = vi.fn(async (_id: string, { settings, knownSop }: GuidePatch) => {
    guide = { settings: { sop: changedSop(guide.settings.sop, settings!.sop!, knownSop) } };
    return guide;
  });
  vi.stubGlobal('api', { guides: { get, update }, steps: { list: async () => [] } });
  const now = createGuideStore('guide').getState;
  const type = (owner: string) => now().editSop({ owner });
  return { get, update, now, type, stored: () => guide.settings.sop };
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
  expect(update.mock.calls.map(([id, { settings }]) => [id, settings])).toEqual(
    ['An', 'Ana'].map((owner) => ['guide', { sop: { owner } }]),
  );
});

test('a save that failed goes out with the next one, and what is taken back while one is under way is sent', async () => {
  const { update, now, type, stored } = studio();
  await now().load();
  update.mockRejectedValueOnce(new Error('Disk full'));
  type('A');
  await vi.runAllTimersAsync();
  now().editSop({ purpose: 'Tea', signoff: [] });
  await vi.runAllTimersAsync();
  expect(stored()).toEqual({ ...sop, owner: 'A', purpose: 'Tea', signoff: [] });
  now().editSop({ signoff: sop.signoff });
  now().flush();
  now().editSop({ signoff: [] });
  now().flush();
  await vi.runAllTimersAsync();
  expect(stored().signoff).toEqual([]);

  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const save = update.getMockImplementation()!;
  update.mockImplementationOnce(async (...given) => {
    const saved = await save(...given);
    await answered;
    return saved;
  });
  type('Ann');
  now().flush();
  type('A');
  await now().load();
  expect(now().sop.owner).toBe('A');
  answer();
  await vi.runAllTimersAsync();
  expect(stored().owner).toBe('A');
});

test('what an approval writes while somebody types stays, and so does what they type', async () => {
  const { update, now, type, stored } = studio();
  const approve = (name: string) =>
    update('guide', {
      settings: { sop: { approver: name, signoff: [{ role: 'Approved by', name, date: '1 July' }] } },
    });
  const addRole = (role: string) =>
    now().editSop({ signoff: [...now().sop.signoff, { role, name: '', date: '' }] });
  const rows = () => stored().signoff.map(({ role, name }) => `${role} ${name}`.trim());
  await now().load();
  type('A');
  addRole('Checked by');
  await approve('Ann');
  await now().load();
  expect(now().sop).toMatchObject({ approver: 'Ann', owner: 'A' });

  const reading = now().load();
  type('An');
  now().flush();
  addRole('Read by');
  await reading;
  now().flush();
  await now().load();
  expect(rows()).toEqual(['Approved by Ann', 'Checked by', 'Read by']);
  expect(now().sop).toEqual(stored());

  // Before the page is told of it.
  await approve('Bo');
  type('Ana');
  now().flush();
  await now().load();
  expect(now().sop).toMatchObject({ approver: 'Bo', owner: 'Ana', docNumber: 'SOP-7' });

  // The page closes while a save is under way.
  addRole('Tested by');
  await approve('Cy');
  now().flush();
  now().editSop({ signoff: now().sop.signoff.with(1, { role: 'Tried by', name: '', date: '' }) });
  now().flush();
  await vi.runAllTimersAsync();
  expect(rows()).toEqual(['Approved by Cy', 'Tried by']);
});

test('typing that is undone leaves no row beside the one that an approval filled meanwhile', async () => {
  const { update, now, stored } = studio();
  const approver = sop.signoff[1]!;
  const type = (name: string) => now().editSop({ signoff: now().sop.signoff.with(1, { ...approver, name }) });
  await now().load();
  now().focus('signoff');
  type('B');
  const signoff = sop.signoff.with(1, { ...approver, name: 'Ann', date: '1 July' });
  await update('guide', { settings: { sop: { signoff } } });
  await now().load();
  await vi.runAllTimersAsync();
  await now().load();
  expect(stored().signoff).toEqual([signoff[0], { ...approver, name: 'B' }, signoff[1]]);
  type('');
  await vi.runAllTimersAsync();
  now().flush();
  await vi.runAllTimersAsync();
  expect(stored().signoff).toEqual(signoff);
});
