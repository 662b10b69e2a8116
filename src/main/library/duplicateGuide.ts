import type { Guide } from '@shared/records';
import type { GuideRepo } from '../db/guides';
import type { GuideFiles } from './files';

/** A full copy of the guide with its pictures, or nothing at all. */
export function duplicateGuide(guides: GuideRepo, files: GuideFiles, id: string): Guide {
  const copy = guides.duplicate(id);
  try {
    files.copyGuide(id, copy.id);
    return copy;
  } catch (error) {
    guides.delete([copy.id]);
    files.removeGuide(copy.id);
    throw error;
  }
}
