import type { GuideListQuery, GuideSortKey, SortDirection } from '@shared/library';

/** Which guides the library page shows. */
export type LibraryView =
  | { kind: 'all' | 'favorites' | 'review' | 'approval' | 'reusable' | 'unfiled' }
  | { kind: 'folder'; id: string }
  | { kind: 'tag'; tag: string };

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

export function sameView(a: LibraryView, b: LibraryView): boolean {
  if (a.kind === 'folder') return b.kind === 'folder' && a.id === b.id;
  if (a.kind === 'tag') return b.kind === 'tag' && a.tag === b.tag;
  return a.kind === b.kind;
}
