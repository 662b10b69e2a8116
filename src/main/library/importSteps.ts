import { existsSync } from 'node:fs';
import { transaction } from '../db/database';
import type { StepRepo } from '../db/steps';
import type { GuideFiles } from './files';

/** Copies steps with their pictures into another guide: all of it, or nothing when a file cannot be copied. */
export function importStepsWithFiles(
  steps: StepRepo,
  files: GuideFiles,
  ids: readonly string[],
  toGuideId: string,
  after: string | null,
): string[] {
  const copied: string[] = [];
  try {
    return transaction(steps.db, () => {
      const result = steps.importSteps(ids, toGuideId, after);
      for (const { fromGuideId, file, newName } of result.files) {
        // Equal names are the same picture, which other steps may be using.
        if (existsSync(files.pathFor(toGuideId, newName))) continue;
        copied.push(newName);
        files.copyFile(fromGuideId, toGuideId, file, newName);
      }
      return result.created;
    });
  } catch (error) {
    for (const file of copied) files.removeFile(toGuideId, file);
    throw error;
  }
}
