import type { GuideSortKey, SortDirection, TagCount } from '@shared/library';
import type { Folder, GuideSummary } from '@shared/records';
import { create } from 'zustand';
import { attempt } from '@/lib/actions';
import { coalesced } from '@/lib/coalesced';
import { isSame, keepSame } from '@/lib/keepSame';
import { type LibraryView, queryFor } from '@/lib/libraryView';
import { menuClosed } from '@/lib/openMenu';
import { recordReportError } from '@/lib/reportErrors';
import { useSettings } from './settings';

interface LibraryStore {
  view: LibraryView;
  /** The filter text of the library page. */
  search: string;
  sortBy: GuideSortKey;
  sortDir: SortDirection;
  /** The guides of the view. */
  guides: GuideSummary[];
  folders: Folder[];
  tags: TagCount[];
  /** How many guides of the whole library wait for their review. */
  reviewDue: number;
  awaitingApproval: number;
  /** The guides ticked on the library page. */
  selected: string[];
  /** Until the guides of the view have come. */
  loading: boolean;
  /** Guide files opened with the app, until their import opens. */
  pendingImport: string[] | null;
  load(): Promise<void>;
  setView(view: LibraryView): void;
  setSearch(search: string): void;
  setSort(sortBy: GuideSortKey, sortDir: SortDirection): void;
  toggleSelected(id: string): void;
  setSelected(ids: string[]): void;
}

function isGone(view: LibraryView, folders: Folder[], tags: TagCount[]): boolean {
  if (view.kind === 'folder') return !folders.some(({ id }) => id === view.id);
  if (view.kind === 'tag') return !tags.some(({ tag }) => tag === view.tag);
  return false;
}

export const useLibrary = create<LibraryStore>((set, get) => ({
  view: { kind: 'all' },
  search: '',
  sortBy: 'updatedAt',
  sortDir: 'desc',
  guides: [],
  folders: [],
  tags: [],
  reviewDue: 0,
  awaitingApproval: 0,
  selected: [],
  loading: true,
  pendingImport: null,

  // During a sync the library changes faster than a large one is read.
  load: coalesced(async () => {
    const { view, search, sortBy, sortDir } = get();
    const [guides, folders, tags, due, awaiting] = await Promise.all([
      api.guides.list(queryFor(view, search, sortBy, sortDir)),
      api.folders.list(),
      api.guides.allTags(),
      api.guides.list({ folderId: 'all', reviewDue: true }),
      api.guides.list({ folderId: 'all', awaitingApproval: true }),
    ]);
    await menuClosed();
    const now = get();
    // Whoever asked for something else meanwhile has started another load.
    if (!isSame([view, search, sortBy, sortDir], [now.view, now.search, now.sortBy, now.sortDir])) return;
    const listed = new Set(guides.map(({ id }) => id));
    set({
      guides,
      // Most changes leave them as they were: the sidebar is then not drawn anew.
      folders: keepSame(now.folders, folders),
      tags: keepSame(now.tags, tags),
      reviewDue: due.length,
      awaitingApproval: awaiting.length,
      loading: false,
      selected: now.selected.filter((id) => listed.has(id)),
    });
    if (isGone(view, folders, tags)) get().setView({ kind: 'all' });
  }),

  setView: (view) => {
    // The rows of one view must not stand under the heading of another, where they could be deleted.
    const other = isSame(view, get().view) ? {} : { guides: [], loading: true };
    set({ view, selected: [], ...other });
    reload();
  },
  setSearch: (search) => {
    set({ search });
    reload();
  },
  setSort: (sortBy, sortDir) => {
    set({ sortBy, sortDir });
    void attempt(() => useSettings.getState().update({ library: { sortBy, sortDir } }));
    reload();
  },
  toggleSelected: (id) =>
    set(({ selected }) => ({
      selected: selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id],
    })),
  setSelected: (selected) => set({ selected }),
}));

/** A failed reload leaves what is shown; the next change loads again. */
function reload(): void {
  useLibrary
    .getState()
    .load()
    .catch((error) => recordReportError('Loading the library', error));
}

api.on('library-changed', reload);
