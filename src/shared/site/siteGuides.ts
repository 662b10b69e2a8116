import type { Folder, GuideSummary } from '../records';
import { DEEPEST, keptOffSites } from './keptOffSites';
import type { SiteScope } from './siteScope';

export interface ScopedGuide {
  guide: GuideSummary;
  /** Titles of the folders that hold it, outermost first. In a folder scope they start below that folder. */
  folderPath: string[];
}

export interface SiteLibrary {
  guides: readonly GuideSummary[];
  folders: readonly Folder[];
}

/** The guides that a scope covers, in the order given, including those kept off websites. */
function scopeGuides(
  scope: SiteScope,
  guides: readonly GuideSummary[],
  folders: readonly Folder[],
): ScopedGuide[] {
  const byId = new Map(folders.map((folder) => [folder.id, folder]));
  const root = scope.kind === 'folder' ? scope.folderId : null;
  const chosen = scope.kind === 'guides' ? new Set(scope.ids) : null;
  return guides.flatMap((guide) => {
    if (chosen && !chosen.has(guide.id)) return [];
    const folderPath: string[] = [];
    let id = guide.folderId;
    while (id !== null && id !== root && folderPath.length < DEEPEST) {
      const folder = byId.get(id);
      if (!folder) break;
      folderPath.unshift(folder.title);
      id = folder.parentId;
    }
    const covered = root === null || (id === root && folderPath.length < DEEPEST);
    return covered ? [{ guide, folderPath }] : [];
  });
}

export function siteGuides(scope: SiteScope, guides: readonly GuideSummary[], folders: readonly Folder[]) {
  const included: ScopedGuide[] = [];
  const keptOff: ScopedGuide[] = [];
  for (const scoped of scopeGuides(scope, guides, folders))
    (keptOffSites(scoped.guide, folders) ? keptOff : included).push(scoped);
  return { included, keptOff };
}

export const siteTitle = ({ title }: Pick<GuideSummary, 'title'>) => (title.trim() ? title : 'Untitled');
