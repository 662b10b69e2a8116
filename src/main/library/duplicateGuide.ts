import type { CopyTexts } from '@shared/library';
import type { Guide } from '@shared/records';
import { transaction } from '../db/database';
import type { GuideRepo } from '../db/guides';
import type { GuideFiles } from './files';

/** A full copy of the guide with its pictures, or nothing at all. */
export function duplicateGuide(guides: GuideRepo, files: GuideFiles, id: string, texts?: CopyTexts): Guide {
  let copyId = '';
  let finish = () => {};
  try {
    return transaction(guides.db, () => {
      const copy = guides.duplicate(id, texts);
      copyId = copy.id;
      finish = files.noteUnfinished(copyId);
      files.copyGuide(id, copyId);
      return copy;
    });
  } catch (error) {
    if (copyId) files.removeGuide(copyId);
    throw error;
  } finally {
    finish();
  }
}
