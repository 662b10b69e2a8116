import type { GuideSummary } from '@shared/records';
import { coalesced } from '@/lib/coalesced';
import { recordReportError } from '@/lib/reportErrors';
import { useLibrary } from '@/stores/library';

let known: readonly GuideSummary[] = [];

/** Every guide of the library, the last changed first. */
export function allGuides(): GuideSummary[] {
  return known.toSorted((a, b) => (a.updatedAt < b.updatedAt ? 1 : -1));
}

type Library = ReturnType<typeof useLibrary.getState>;

const listsAll = ({ view, search, loading }: Library) => view.kind === 'all' && !search && !loading;

/** Only the palette needs them, and reading all guides of a large library holds up what the person is doing. */
const PAUSE_MS = 1000;

const load = coalesced(async () => {
  known = await api.guides.list();
  await new Promise((done) => setTimeout(done, PAUSE_MS));
});

function read(): void {
  load().catch((error) => recordReportError('Listing the guides', error));
}

/**
 * Keeps the list up to date until the answered function is called. Mostly the library page lists all guides
 * itself: a large library is then not read a second time after every change.
 */
export function followAllGuides(): () => void {
  const library = useLibrary.getState();
  if (listsAll(library)) known = library.guides;
  else read();
  const leave = useLibrary.subscribe((now, before) => {
    if (listsAll(now) && now.guides !== before.guides) known = now.guides;
    // What it was about to list may be new.
    if (listsAll(before) && !listsAll(now)) read();
  });
  const ignore = api.on('library-changed', () => {
    if (!listsAll(useLibrary.getState())) read();
  });
  return () => {
    leave();
    ignore();
  };
}
