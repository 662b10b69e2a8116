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
import { comesFromHiding, hidesAnything, packageFromDb } from '../transfer/guidePackage';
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
  notify: Notify;
}

/** What tells which part of a step's picture can be seen. */
const SHOWN = 'id, image_path, annotations, crop';

export function stepOperations(uses: StepUses): ServedApi['steps'] {
  const { steps, files, scan, onStepUpdated, notify } = uses;
  return {
    ...stepPictureOperations(uses),
    ...stepBlurOperations(uses),

    list: (guideId) => steps.list(guideId),
    listTrash: (guideId) => steps.listTrash(guideId),

    async listEarlier(guideId) {
      const earlier = steps.listEarlier(guideId);
      const texts = await Promise.all(earlier.map((step) => step.ocrText ?? scan.textOf(step)));
      return earlier.map((step, at) => ({ ...step, ocrText: texts[at]! }));
    },

    isAnyHidden(guideId, stepId) {
      const guide = packageFromDb(steps.db, guideId, SHOWN);
      return hidesAnything(guide) || guide.steps.some((step) => step.id === stepId && comesFromHiding(step));
    },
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

    duplicate: (ids) => notify(steps.duplicate(ids)),
    importSteps: (ids, guideId, after) => notify(importStepsWithFiles(steps, files, ids, guideId, after)),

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
