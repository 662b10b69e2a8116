import type { DipRect, ImagePoint, Size } from '../geometry';
import type { StepPicture } from '../stepPicture';

/** The control that Guide Me looks for on the screen. */
export interface GuideMeTarget {
  name: string;
  controlType: string;
  /** Where the step was captured; empty where that is not known. */
  app: string;
  /** Browsers stand in for each other. */
  isInBrowser: boolean;
  /** Whether a page showed the control, not the browser itself; missing where that is not known. */
  isInPage?: boolean;
}

export interface GuideMeChoice {
  label: string;
  /** A step id, or "end". */
  target: string;
}

export interface GuideMeStep {
  id: string;
  number: string;
  title: string;
  text: string;
  picture: StepPicture | null;
  target: GuideMeTarget | null;
  /** The clicked control's size at capture time, in pixels of the step's screenshot. */
  recordedSize: Size | null;
  /** Where the corner of the control was in the screenshot. */
  recordedPlace: ImagePoint | null;
  typed: boolean;
  content: boolean;
  choices: GuideMeChoice[];
}

/** "refresh" walks through a guide to retake its screenshots. */
export type GuideMeMode = 'guide' | 'refresh';

export interface GuideMeState {
  active: boolean;
  guideId: string | null;
  guideTitle: string;
  /** Equal to `total` once the walk is done. */
  index: number;
  total: number;
  step: GuideMeStep | null;
  status: 'manual' | 'searching' | 'found' | 'done';
  /** The found control, counted from the top-left corner of the overlay's display. */
  target: DipRect | null;
  mode: GuideMeMode;
  captured: number;
  stepCaptured: boolean;
}

export const idleGuideMe: GuideMeState = {
  active: false,
  guideId: null,
  guideTitle: '',
  index: 0,
  total: 0,
  step: null,
  status: 'manual',
  target: null,
  mode: 'guide',
  captured: 0,
  stepCaptured: false,
};
