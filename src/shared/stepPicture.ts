import type { Step, StepSettings } from './records';

/** What it takes to show a step's screenshot as the editor does, with its blurs. */
export interface StepPicture
  extends Pick<Step, 'guideId' | 'imagePath' | 'annotations' | 'crop' | 'updatedAt'> {
  settings: Pick<StepSettings, 'imageLook' | 'frame'>;
}

/** Null for a step without a screenshot. */
export function pictureOf(step: StepPicture): StepPicture | null {
  const { guideId, imagePath, annotations, crop, updatedAt } = step;
  const { imageLook, frame } = step.settings;
  return imagePath
    ? { guideId, imagePath, annotations, crop, updatedAt, settings: { imageLook, frame } }
    : null;
}
