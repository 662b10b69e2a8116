import type { ServedApi } from '@shared/api';
import type { GuideRepo } from '../db/guides';
import type { SharedSteps } from '../library/sharedSteps';
import type { ScanService } from '../scan';
import { unlessHiding } from './afterHiding';
import type { Notify } from './changes';

export function sharedOperations(
  shared: SharedSteps,
  guides: GuideRepo,
  scan: ScanService,
  notify: Notify,
): ServedApi['shared'] {
  return {
    list: () => guides.list({ reusable: true }),
    create: (guideId, stepIds, title) =>
      unlessHiding(scan, () => notify(shared.create(guideId, stepIds, title))),
    insert: (setId, guideId, after) => notify(shared.insert(setId, guideId, after)),
    usage: (setId) => shared.usage(setId),
    unlink: (guideId, insertId) => unlessHiding(scan, () => notify(shared.unlink(guideId, insertId))),
    remove: (guideId, insertId) => notify(shared.remove(guideId, insertId)),
  };
}
