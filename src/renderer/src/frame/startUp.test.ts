import { defaultSettings } from '@shared/settings';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const core = vi.hoisted(() => {
  const state = { settings: async (): Promise<unknown> => ({}), sorts: [] as unknown[] };
  vi.stubGlobal('api', {
    on: () => {},
    settings: { get: () => state.settings() },
    guides: {
      list: async ({ sortBy }: { sortBy?: string }) => {
        if (sortBy) state.sorts.push(sortBy);
        return [];
      },
      allTags: async () => [],
    },
    folders: { list: async () => [] },
  });
  return state;
});

import { recentReportErrors } from '@/lib/reportErrors';
import { type Startup, startUp } from './startUp';

const saved = { ...defaultSettings, library: { sortBy: 'title', sortDir: 'asc' } };
const after = (ms: number) => () => new Promise((resolve) => setTimeout(resolve, ms, saved));
let shown: Startup[];
const show = (startup: Startup) => shown.push(startup);
const late = { status: 'failed', failure: 'Startup is taking longer than expected.' };

beforeEach(() => {
  vi.useFakeTimers();
  shown = [];
});
afterEach(() => vi.useRealTimers());

test('the library first loads in the saved order', async () => {
  core.settings = async () => saved;
  startUp(show);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(shown).toEqual([{ status: 'loading' }, { status: 'ready' }]);
  expect(core.sorts).toEqual(['title']);
});

test('a slow core shows as a failure that mends itself', async () => {
  core.settings = after(20_000);
  startUp(show);
  await vi.advanceTimersByTimeAsync(19_000);
  expect(shown).toEqual([{ status: 'loading' }, late]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(shown.at(-1)).toEqual({ status: 'ready' });
});

test('a run that was left shows nothing any more', async () => {
  core.settings = after(10_000);
  const leave = startUp(show);
  await vi.advanceTimersByTimeAsync(5000);
  leave();
  core.settings = after(16_000);
  startUp(show);
  await vi.advanceTimersByTimeAsync(15_500);
  expect(shown).toEqual([{ status: 'loading' }, { status: 'loading' }, late]);
});

test('a failure is shown with its own words and remembered', async () => {
  core.settings = () => Promise.reject(new Error('Your disk is full.'));
  startUp(show);
  await vi.advanceTimersByTimeAsync(0);
  expect(shown.at(-1)).toEqual({ status: 'failed', failure: 'Your disk is full.' });
  expect(recentReportErrors().at(-1)?.source).toBe('App startup');
});
