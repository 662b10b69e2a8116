import type { ServedApi } from '@shared/api';
import type { TextReplacer } from '../db/replace';
import type { VersionRepo } from '../db/versions';
import type { Notify } from './changes';

export function replaceOperations(
  replacer: TextReplacer,
  versions: VersionRepo,
  notify: Notify,
): ServedApi['replace'] {
  return {
    find: (query, scope, replacement) => replacer.find(query, scope, replacement),
    apply(query, replacement, scope, keys) {
      try {
        const outcome = replacer.replace(query, replacement, scope, keys);
        return outcome.guides > 0 ? notify(outcome) : outcome;
      } catch (error) {
        // The guides before the one that failed have changed.
        throw notify(error);
      }
    },

    /**
     * In one go: between two guides, pages would read the whole library again. A sync may have changed some since: going back
     * would cost the other computer its work.
     */
    undo(versionIds) {
      const unchanged = versionIds.filter((id) => !versions.hasNewer(id));
      try {
        for (const id of unchanged) versions.restore(id);
      } finally {
        notify(null);
      }
      return unchanged.length;
    },
  };
}
