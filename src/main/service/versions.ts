import type { ServedApi } from '@shared/api';
import type { VersionRepo } from '../db/versions';
import type { Notify } from './changes';
import type { Rescan } from './rescan';

export function versionOperations(
  versions: VersionRepo,
  rescan: Rescan,
  notify: Notify,
): ServedApi['versions'] {
  return {
    list: (guideId) => versions.list(guideId),
    get: (id) => versions.get(id),
    create: (guideId, label) => versions.create(guideId, label),
    autoSave: (guideId) => versions.autoSave(guideId),
    rename: (id, label) => versions.rename(id, label),
    delete: (id) => versions.delete(id),

    restore(id) {
      const guideId = versions.get(id)?.guideId ?? '';
      rescan.after(guideId, () => versions.restore(id));
      notify(null);
    },
  };
}
