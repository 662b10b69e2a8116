import type { GuideListQuery } from '@shared/library';
import type { GuideSummary } from '@shared/records';
import { expect, test, vi } from 'vitest';
import { eventually } from '../../../../test/support/eventually';

const core = vi.hoisted(() => {
  const state = { titles: ['old'], wholeLists: 0, changed: [] as (() => void)[] };
  vi.stubGlobal('api', {
    on: (_event: string, listener: () => void) => {
      state.changed.push(listener);
      return () => state.changed.splice(state.changed.indexOf(listener), 1);
    },
    guides: {
      list: async ({ favoritesOnly, reviewDue, awaitingApproval }: GuideListQuery = {}) => {
        if (favoritesOnly || reviewDue || awaitingApproval) return [];
        state.wholeLists += 1;
        return state.titles.map((title, updatedAt) => ({ id: title, title, updatedAt: `${updatedAt}` }));
      },
      allTags: async () => [],
    },
    folders: { list: async () => [] },
  });
  return state;
});

import { useLibrary } from '@/stores/library';
import { allGuides, followAllGuides } from './allGuides';

const titles = () => allGuides().map(({ title }: GuideSummary) => title);
const add = (title: string) => {
  core.titles.push(title);
  for (const hear of [...core.changed]) hear();
};

test('all guides are known whatever the library page lists, and are read once for each change', async () => {
  await useLibrary.getState().load();
  const leave = followAllGuides();
  expect(titles()).toEqual(['old']);

  core.wholeLists = 0;
  add('new');
  await eventually(() => expect(titles()).toEqual(['new', 'old']));
  expect(core.wholeLists).toBe(1);

  // The favourites are asked for before the changed list has come.
  add('newer');
  useLibrary.getState().setView({ kind: 'favorites' });
  await eventually(() => expect(titles()).toEqual(['newer', 'new', 'old']));
  add('newest');
  await eventually(() => expect(titles()).toHaveLength(4));
  leave();
});
