import type { UnusedFile } from '../db/stepTrash';
import type { GuideFiles } from './files';

export function removeGuideFolders(files: GuideFiles, guideIds: readonly string[]): void {
  for (const id of guideIds) attempt(`the pictures of guide ${id}`, () => files.removeGuide(id));
}

/** At the start, when nothing is being imported. */
export function removeUnfinishedGuides(files: GuideFiles, isGuide: (id: string) => boolean): void {
  attempt('the pictures of imports that were cut off', () => files.removeUnfinished(isGuide));
}

export function removeUnusedFiles(files: GuideFiles, unused: readonly UnusedFile[]): void {
  for (const { guideId, file } of unused) attempt(`picture ${file}`, () => files.removeFile(guideId, file));
}

/** What named the files is gone already: one that cannot be removed stays behind and keeps no other one. */
function attempt(what: string, remove: () => void): void {
  try {
    remove();
  } catch (error) {
    console.error(`[library] Removing ${what} failed`, error);
  }
}
