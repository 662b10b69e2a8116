import type { ImagePoint, ImageRect } from '../geometry';
import type { StepPicture } from '../stepPicture';

/** One new screenshot of a refresh run, not yet in its step. */
export interface RefreshShot {
  stepId: string;
  number: string;
  title: string;
  file: string;
  width: number;
  height: number;
  click: ImagePoint | null;
  element: ImageRect | null;
  /** False when the person took it without the control being found. */
  found: boolean;
}

/** A step whose control was not found on the screen. */
export interface RefreshMiss {
  stepId: string;
  number: string;
  title: string;
  control: string;
}

/** A new screenshot as the step would show it. */
export interface RefreshProposal extends RefreshShot {
  picture: StepPicture | null;
  /** Whether somebody has to see to the blurs that were drawn by hand. */
  unsure: boolean;
}

export interface RefreshSession<S = RefreshProposal> {
  guideId: string;
  shots: S[];
  missed: RefreshMiss[];
}
