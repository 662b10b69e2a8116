import type { GuideListQuery, TagCount } from '@shared/library';
import type { Folder, GuideSummary } from '@shared/records';
import { beforeEach, expect, test, vi } from 'vitest';
import { eventually } from '../../../../test/support/eventually';

const core = vi.hoisted(() => {
  const state = {
    folders: [] as Folder[],
    tags: [] as TagCount[],
    changed: () => {},
    /** Answers a guide list; tests replace it to answer late. */
    list: async (_query: GuideListQuery): Promise<GuideSummary[]> => [],
  };
  vi.stubGlobal('api', {
    on: (event: string, listener: () => void) => {
      if (event === 'library-changed') state.changed = listener;
    },
    guides: { list: (query: GuideListQuery) => state.list(query), allTags: async () => state.tags },
    folders: { list: async () => state.folders },
  });
  return state;
});

import { useLibrary } from './library';

const guides = (...ids: string[]) => ids.map((id) => ({ id }) as GuideSummary);
const shown = () =>
  useLibrary
    .getState()
    .guides.map(({ id }) => id)
    .join(' ');

beforeEach(() => {
  core.folders = [{ id: 'f' } as Folder];
  core.tags = [{ tag: 'hr', count: 1 }];
  core.list = async ({ folderId, reviewDue, awaitingApproval }) => {
    if (reviewDue) return guides('a', 'b');
    if (awaitingApproval) return guides('c');
    return folderId === 'f' ? guides('in-f') : guides('a', 'b', 'c');
  };
  useLibrary.setState(useLibrary.getInitialState(), true);
});

test('a load brings the view, the counts, and keeps the ticks of guides still listed', async () => {
  useLibrary.setState({ selected: ['b', 'gone'] });
  await useLibrary.getState().load();
  expect(useLibrary.getState()).toMatchObject({
    reviewDue: 2,
    awaitingApproval: 1,
    loading: false,
    selected: ['b'],
    folders: core.folders,
  });
  expect(shown()).toBe('a b c');
});

test('rows of another view are never shown, and a stream of changes does not keep them away', async () => {
  let random = 7919;
  const upTo = (count: number) => {
    random = (random * 48_271) % 2_147_483_647;
    return random % count;
  };
  core.folders = ['f', 'g', 'h'].map((id) => ({ id }) as Folder);
  let [running, most] = [0, 0];
  core.list = async ({ folderId, search, reviewDue, awaitingApproval }) => {
    if (reviewDue || awaitingApproval) return [];
    most = Math.max(most, ++running);
    await new Promise((done) => setTimeout(done, upTo(8)));
    running -= 1;
    return guides(`in-${folderId}-${search}`);
  };
  const wanted = () => {
    const { view, search } = useLibrary.getState();
    return `in-${view.kind === 'folder' ? view.id : 'all'}-${search}`;
  };
  const folderOf = (row: string) => row.split('-')[1];
  const leave = useLibrary.subscribe(() => {
    if (shown()) expect(folderOf(shown())).toBe(folderOf(wanted()));
  });
  const stream = setInterval(core.changed);
  for (let round = 0; round < 40; round++) {
    const folder = core.folders[upTo(4)];
    const { setView, setSearch } = useLibrary.getState();
    if (upTo(3)) setView(folder ? { kind: 'folder', id: folder.id } : { kind: 'all' });
    else setSearch(`word${upTo(3)}`);
    if (upTo(2)) await eventually(() => expect(shown()).toBe(wanted()));
  }
  clearInterval(stream);
  leave();
  expect(most).toBe(1);
});

test.each([
  ['folder', { kind: 'folder', id: 'f' } as const, () => core.folders.pop()],
  ['tag', { kind: 'tag', tag: 'hr' } as const, () => core.tags.pop()],
])('a view whose %s disappears gives way to all guides', async (_, view, remove) => {
  useLibrary.getState().setView(view);
  await eventually(() => expect(useLibrary.getState().loading).toBe(false));
  expect(useLibrary.getState().view).toEqual(view);
  remove();
  core.changed();
  await eventually(() => expect(useLibrary.getState().view).toEqual({ kind: 'all' }));
  await eventually(() => expect(shown()).toBe('a b c'));
});

test('a failed load leaves everything as it was', async () => {
  await useLibrary.getState().load();
  core.list = () => Promise.reject(new Error('locked'));
  await expect(useLibrary.getState().load()).rejects.toThrow('locked');
  expect(shown()).toBe('a b c');
});
