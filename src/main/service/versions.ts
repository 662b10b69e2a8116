import type { ServedApi } from '@shared/api';
import type { VersionRepo } from '../db/versions';
import type { Notify } from './changes';

export function versionOperations(versions: VersionRepo, notify: Notify): ServedApi['versions'] {
  return {
    list: (guideId) => versions.list(guideId),
    get: (id) => versions.get(id),
    create: (guideId, label) => versions.create(guideId, label),
    autoSave: (guideId) => versions.autoSave(guideId),
    rename: (id, label) => versions.rename(id, label),
    delete: (id) => versions.delete(id),

    restore(id) {
      versions.restore(id);
      notify(null);
    },
  };
}
