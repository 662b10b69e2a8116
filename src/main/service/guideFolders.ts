import type { GuideFiles } from '../files';

/** The guides are gone already: a folder that cannot be removed stays behind and keeps no other one. */
export function removeGuideFolders(files: GuideFiles, guideIds: readonly string[]): void {
  for (const id of guideIds) {
    try {
      files.removeGuide(id);
    } catch (error) {
      console.error(`[library] The pictures of the deleted guide ${id} could not be removed`, error);
    }
  }
}
