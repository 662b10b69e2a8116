import type { ServedApi } from '@shared/api';
import type { Step } from '@shared/records';
import { undoesBlurs } from '../db/stepSnapshots';
import type { StepRepo } from '../db/steps';
import { removeUnusedFiles } from '../library/deletedFiles';
import type { GuideFiles } from '../library/files';
import { importStepsWithFiles } from '../library/importSteps';
import type { PictureIo } from '../library/pictureIo';
import type { ScanService } from '../scan';
import type { SettingsStore } from '../settings';
import { unlessHiding } from './afterHiding';
import type { Notify } from './changes';
import { stepBlurOperations } from './stepBlurs';
import { stepPictureOperations } from './stepPictures';

/** What the operations on steps work with. */
export interface StepUses {
  steps: StepRepo;
  files: GuideFiles;
  scan: ScanService;
  settings: SettingsStore;
  io: PictureIo;
  onStepUpdated: (step: Step) => void;
  /** Brings linked copies of reusable steps up to date. */
  followSets: () => void;
  notify: Notify;
}

export function stepOperations(uses: StepUses): ServedApi['steps'] {
  const { steps, files, scan, onStepUpdated, notify } = uses;
  return {
    ...stepPictureOperations(uses),
    ...stepBlurOperations(uses),

    list: (guideId) => steps.list(guideId),
    listTrash: (guideId) => steps.listTrash(guideId),

    create: (guideId, input) => notify(steps.create(guideId, input)),

    update(id, patch) {
      const step = steps.update(id, patch);
      onStepUpdated(step);
      return notify(step);
    },

    updateMany: (ids, patch) => notify(steps.updateMany(ids, patch)),
    move: (ids, target) => notify(steps.move(ids, target)),

    rearrange(ids, action) {
      const moved = steps.rearrange(ids, action);
      return moved ? notify(moved) : moved;
    },

    duplicate: (ids) => unlessHiding(scan, () => notify(steps.duplicate(ids))),
    importSteps: (ids, guideId, after) =>
      unlessHiding(scan, () => notify(importStepsWithFiles(steps, files, ids, guideId, after))),

    snapshot: (guideId, options) => steps.snapshot(guideId, options),
    applySnapshot: (guideId, states, changed) =>
      notify(steps.applySnapshot(guideId, states, undoesBlurs(changed))),

    trash: (ids) => notify(steps.trash(ids)),
    restore: (ids) => notify(steps.restore(ids)),

    purge(ids) {
      removeUnusedFiles(files, steps.purge(ids));
      notify(null);
    },
  };
}
