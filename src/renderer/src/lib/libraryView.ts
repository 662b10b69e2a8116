import type { GuideListQuery, GuideSortKey, SortDirection } from '@shared/library';
import type { Folder } from '@shared/records';

/** Which guides the library page shows. */
export type LibraryView =
  { kind: keyof typeof VIEW_LABELS } | { kind: 'folder'; id: string } | { kind: 'tag'; tag: string };

export const VIEW_LABELS = {
  all: 'All guides',
  favorites: 'Favorites',
  review: 'Needs review',
  approval: 'Awaiting approval',
  reusable: 'Reusable steps',
  unfiled: 'Not in a folder',
};

/** Empty for a folder that is gone. */
export function viewTitle(view: LibraryView, folders: readonly Folder[]): string {
  if (view.kind === 'folder') return folders.find(({ id }) => id === view.id)?.title ?? '';
  if (view.kind === 'tag') return `Tagged “${view.tag}”`;
  return VIEW_LABELS[view.kind];
}

function filterOf(view: LibraryView): GuideListQuery {
  switch (view.kind) {
    case 'favorites':
      return { folderId: 'all', favoritesOnly: true };
    case 'review':
      return { folderId: 'all', reviewDue: true };
    case 'approval':
      return { folderId: 'all', awaitingApproval: true };
    case 'reusable':
      return { folderId: 'all', reusable: true };
    case 'unfiled':
      return { folderId: null };
    case 'folder':
      return { folderId: view.id };
    case 'tag':
      return { folderId: 'all', tag: view.tag };
    default:
      return { folderId: 'all' };
  }
}

export function queryFor(
  view: LibraryView,
  search: string,
  sortBy: GuideSortKey,
  sortDir: SortDirection,
): GuideListQuery {
  return { ...filterOf(view), search, sortBy, sortDir };
}
