import type { NewGuide } from '@shared/library';
import type { Guide } from '@shared/records';
import { transaction } from '../db/database';
import type { GuideRepo } from '../db/guides';
import type { StepRepo } from '../db/steps';
import type { GuideFiles } from './files';
import { storeImage } from './images';

/** A new guide with its steps and pictures, or nothing at all. */
export function createWholeGuide(
  guides: GuideRepo,
  steps: StepRepo,
  files: GuideFiles,
  { description, pictures, steps: content, ...input }: NewGuide,
): Guide {
  let guideId = '';
  let finish = () => {};
  try {
    return transaction(guides.db, () => {
      guideId = guides.create(input).id;
      finish = files.noteUnfinished(guideId);
      const names = pictures.map((picture) => storeImage(files, guideId, picture));
      const ids: string[] = [];
      for (const { parent, picture, ...step } of content) {
        const parentId = parent === null ? null : ids[parent];
        const imagePath = picture === null ? null : names[picture];
        ids.push(steps.create(guideId, { ...step, parentId, imagePath }).id);
      }
      return guides.update(guideId, { description });
    });
  } catch (error) {
    if (guideId) files.removeGuide(guideId);
    throw error;
  } finally {
    finish();
  }
}
