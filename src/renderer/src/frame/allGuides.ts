import type { GuideSummary } from '@shared/records';
import { recordReportError } from '@/lib/reportErrors';
import { useLibrary } from '@/stores/library';

let known: readonly GuideSummary[] = [];

/** Every guide of the library, the last changed first. */
export function allGuides(): GuideSummary[] {
  return known.toSorted((a, b) => (a.updatedAt < b.updatedAt ? 1 : -1));
}

type Library = ReturnType<typeof useLibrary.getState>;

const listsAll = ({ view, search }: Library) => view.kind === 'all' && !search;

function read(): void {
  api.guides
    .list()
    .then((guides) => {
      known = guides;
    })
    .catch((error) => recordReportError('Listing the guides', error));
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
