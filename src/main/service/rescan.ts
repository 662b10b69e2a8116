import { isBlur } from '@shared/annotations';
import { listOrEmpty, parseJson } from '@shared/json';
import { transaction } from '../db/database';
import type { StepRepo } from '../db/steps';
import type { ScanService } from '../scan';
import type { SettingsStore } from '../settings';

/** Has the screenshots of steps read again. */
export interface Rescan {
  /** The step has another picture now: its text is unknown and nothing in it is blurred yet. */
  step(id: string): void;
  /** Runs a change that may give any step of the guide another picture or other blurs. */
  after<T>(guideId: string, change: () => T): T;
}

export function createRescan(steps: StepRepo, scan: ScanService, settings: SettingsStore): Rescan {
  const rescan = (id: string) => scan.enqueue(id, settings.get().capture.redact.enabled);
  return {
    step: rescan,
    after: (guideId, change) =>
      transaction(steps.db, () => {
        const before = new Map(steps.pictures(guideId).map((picture) => [picture.id, picture]));
        const result = change();
        for (const { id, file, marks } of steps.pictures(guideId)) {
          const old = before.get(id);
          if (file === null) continue;
          if (file !== old?.file) rescan(id);
          else if (marks !== old.marks) {
            scan.blursChanged(id, listOrEmpty(parseJson(old.marks)).filter(isBlur));
          }
        }
        return result;
      }),
  };
}
