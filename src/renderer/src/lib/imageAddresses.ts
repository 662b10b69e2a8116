import { pictureAddress } from '@shared/pictureAddress';
import type { Step } from '@shared/records';

/** Changes with every change of the step, so that a page never shows a replaced picture. */
export function stepImageUrl(step: Pick<Step, 'guideId' | 'imagePath' | 'updatedAt'>): string | null {
  return step.imagePath ? pictureAddress(step.guideId, step.imagePath, step.updatedAt) : null;
}

/** Addresses of the pictures placed on a guide's screenshots. */
export function assetUrlFor(guideId: string): (file: string) => string {
  return (file) => pictureAddress(guideId, file);
}
