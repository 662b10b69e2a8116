import type { SiteLibrary } from '@shared/site/siteGuides';
import type { SavedSiteScope, SiteScope } from '@shared/site/siteScope';
import { plural } from '@/lib/format';

export interface RememberedScope {
  /** Without the guides that were deleted since. */
  scope: SiteScope;
  label: string;
}

export function toSavedScope(site: string, scope: SiteScope): SavedSiteScope {
  return {
    site,
    kind: scope.kind,
    folderId: scope.kind === 'folder' ? scope.folderId : '',
    ids: scope.kind === 'guides' ? scope.ids : [],
  };
}

/** What a saved scope means in today's library; null when its folder or all its guides are gone. */
export function rememberedScope(
  { kind, folderId, ids }: SavedSiteScope,
  library: SiteLibrary,
): RememberedScope | null {
  if (kind === 'library') return { scope: { kind }, label: 'the whole library' };
  if (kind === 'folder') {
    const folder = library.folders.find(({ id }) => id === folderId);
    return folder ? { scope: { kind, folderId }, label: `the folder “${folder.title}”` } : null;
  }
  const existing = new Set(library.guides.map(({ id }) => id));
  const left = ids.filter((id) => existing.has(id));
  return left.length > 0 ? { scope: { kind, ids: left }, label: plural(left.length, 'chosen guide') } : null;
}

export function sameScope(a: SiteScope, b: SiteScope): boolean {
  if (a.kind === 'folder' && b.kind === 'folder') return a.folderId === b.folderId;
  if (a.kind === 'guides' && b.kind === 'guides')
    return a.ids.length === b.ids.length && a.ids.every((id) => b.ids.includes(id));
  return a.kind === b.kind;
}
