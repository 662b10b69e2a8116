import type { Folder, Guide } from '../records';

type MarkedGuide = Pick<Guide, 'folderId'> & { settings: Pick<Guide['settings'], 'keepOffSites'> };
type MarkedFolder = Pick<Folder, 'id' | 'parentId' | 'keepOffSites'>;

/** Damaged parent links may form a loop. */
export const DEEPEST = 50;

/** Whether a guide stays out of help-center websites, by its own mark or that of a folder above it. */
export function keptOffSites(guide: MarkedGuide, folders: readonly MarkedFolder[]): boolean {
  if (guide.settings.keepOffSites) return true;
  let id = guide.folderId;
  for (let depth = 0; id !== null && depth < DEEPEST; depth += 1) {
    const folder = folders.find((other) => other.id === id);
    if (!folder) return false;
    if (folder.keepOffSites) return true;
    id = folder.parentId;
  }
  return false;
}
