import { beforeEach, expect, test, vi } from 'vitest';
import { useEditor } from '@/editor/store';
import type { TestService } from '../../../../src/main/service/testService';
import { eventually } from '../../../../test/support/eventually';
import { realCore } from '../../../../test/support/realCore';
import { discardEdit, retryEdits, saveEdit, useSaveRecovery } from './unsavedEdits';

const STORAGE = 'dovra.unsaved-edits.v1';

let core: TestService;
let guideId: string;
let stepId: string;
let disk: Map<string, string>;

beforeEach(async () => {
  core = realCore();
  disk = new Map();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => disk.get(key) ?? null,
    setItem: (key: string, value: string) => disk.set(key, value),
  });
  useSaveRecovery.setState({ entries: new Map(), storageError: false });
  guideId = (await api.guides.create({ title: 'Guide' })).id;
  stepId = (await api.steps.create(guideId, { title: 'A' })).id;
  await useEditor.getState().open(guideId);
});

const title = async () => (await api.steps.list(guideId))[0]?.title;
const type = (value: string, base: string) =>
  saveEdit({ entity: 'step', id: stepId, guideId, field: 'title', value, base, label: 'Step title' });
const entries = () => [...useSaveRecovery.getState().entries.values()];
const saved = () => eventually(() => expect(entries()).toEqual([]));
const failed = (error: RegExp | string) => eventually(() => expect(entries()[0]?.error).toMatch(error));

/** The next save fails; answers a function that lists the titles that were sent. */
function failOnce(...values: string[]): string[] {
  const { update } = core.api.steps;
  const sent: string[] = [];
  core.api.steps.update = (id, patch) => {
    sent.push(patch.title!);
    if (values.includes(patch.title!)) {
      values.splice(values.indexOf(patch.title!), 1);
      throw new Error('Your disk is full.');
    }
    return update(id, patch);
  };
  return sent;
}

test('typed text is a draft on disk until the core has it, without a change to undo', async () => {
  type('Open settings', 'A');
  expect(JSON.parse(disk.get(STORAGE)!)).toMatchObject([{ value: 'Open settings', base: 'A' }]);
  await saved();
  expect(disk.get(STORAGE)).toBe('[]');
  expect(await title()).toBe('Open settings');
  expect(useEditor.getState().steps[0]?.title).toBe('Open settings');
  expect(useEditor.getState().undoStack).toEqual([]);
});

test('edits of one field are saved in turn, without those that were replaced while they waited', async () => {
  const sent = failOnce();
  type('B', 'A');
  await Promise.resolve();
  type('C', 'A');
  type('D', 'A');
  await saved();
  expect(sent).toEqual(['B', 'D']);
  expect(await title()).toBe('D');
});

test('a failed edit waits for a retry, also when the edit before it was saved meanwhile', async () => {
  failOnce('C');
  type('B', 'A');
  await Promise.resolve();
  type('C', 'A');
  await failed('Your disk is full.');
  expect(await title()).toBe('B');
  await retryEdits();
  expect(entries()).toEqual([]);
  expect(await title()).toBe('C');
});

test('a draft never replaces what was written elsewhere since, nor does it vanish with its step', async () => {
  failOnce('B', 'C');
  type('B', 'A');
  await failed('disk');
  await api.steps.update(stepId, { title: 'Z' });
  await retryEdits();
  expect(entries()[0]?.error).toMatch(/^This field changed elsewhere/);
  expect(await title()).toBe('Z');

  await api.steps.trash([stepId]);
  await retryEdits();
  expect(entries()[0]?.error).toMatch(/no longer available/);
  discardEdit([...useSaveRecovery.getState().entries.keys()][0]!);
  expect(disk.get(STORAGE)).toBe('[]');
});

test('a full disk keeps drafts in memory and says so', async () => {
  vi.stubGlobal('localStorage', {
    setItem() {
      throw new Error('QuotaExceededError');
    },
  });
  failOnce('B');
  type('B', 'A');
  await failed('disk');
  expect(useSaveRecovery.getState().storageError).toBe(true);
});

test('drafts of a run that ended early come back for a retry; damaged ones are left out', async () => {
  const draft = {
    entity: 'step',
    id: stepId,
    guideId,
    field: 'title',
    value: 'B',
    base: 'A',
    label: 'Step title',
  };
  const start = async (stored: string) => {
    disk.set(STORAGE, stored);
    vi.resetModules();
    return (await import('./unsavedEdits')) as typeof import('./unsavedEdits');
  };
  for (const stored of [
    '{',
    '7',
    'null',
    JSON.stringify([null, 3, { ...draft, token: 1 }, { entity: 'x' }]),
  ]) {
    expect((await start(stored)).useSaveRecovery.getState().entries.size).toBe(0);
  }
  const next = await start(JSON.stringify([{ ...draft, token: 't' }]));
  expect([...next.useSaveRecovery.getState().entries.values()]).toEqual([
    {
      ...draft,
      token: 't',
      recovered: true,
      error: 'This edit was not confirmed saved before the app closed.',
    },
  ]);
  await next.dropArrivedEdits();
  expect(next.useSaveRecovery.getState().entries.size).toBe(1);
  await next.retryEdits();
  expect(await title()).toBe('B');
  expect(disk.get(STORAGE)).toBe('[]');

  const again = await start(JSON.stringify([{ ...draft, token: 't' }]));
  await again.dropArrivedEdits();
  expect(disk.get(STORAGE)).toBe('[]');
});
