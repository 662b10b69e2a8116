import type { ImagePoint, ImageRect } from '../geometry';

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
  /** Where the old screenshot's corner is for all that has not moved with the control. */
  oldCorner: ImagePoint;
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

export interface RefreshSession {
  guideId: string;
  shots: RefreshShot[];
  missed: RefreshMiss[];
}
