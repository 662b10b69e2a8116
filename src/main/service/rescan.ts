import { isBlur } from '@shared/annotations';
import { listOrEmpty, parseJson } from '@shared/json';
import { transaction } from '../db/database';
import type { StepRepo } from '../db/steps';
import type { ScanService } from '../scan';

/** Keeps the recognised text of steps in line with their pictures and blurs. */
export interface Rescan {
  /** Runs a change that puts back recorded pictures and marks. The marks stay as recorded. */
  after<T>(guideId: string, change: () => T): T;
}

export function createRescan(steps: StepRepo, scan: ScanService): Rescan {
  return {
    after: (guideId, change) =>
      transaction(steps.db, () => {
        const before = new Map(steps.pictures(guideId).map((picture) => [picture.id, picture]));
        const result = change();
        for (const { id, file, marks } of steps.pictures(guideId)) {
          const old = before.get(id);
          if (file === null) continue;
          if (file !== old?.file) scan.requeue(id);
          else if (marks !== old.marks) {
            scan.blursChanged(id, listOrEmpty(parseJson(old.marks)).filter(isBlur));
          }
        }
        return result;
      }),
  };
}
