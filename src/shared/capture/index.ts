import type { ImageRect, PhysicalRect } from '../geometry';
import type { Step } from '../records';

/** What a capture notes about a step: where it happened and what was typed. Every field may be missing. */
export interface CaptureDetails {
  app?: string;
  window?: string;
  url?: string;
  element?: {
    name?: string;
    controlType?: string;
    bounds?: ImageRect;
    /** In a browser: whether the page showed it, not the browser itself. Older steps do not tell. */
    isInPage?: boolean;
  };
  typed?: { text: string | null; secret: boolean; endKey?: string | null };
}

export interface OcrWord extends ImageRect {
  text: string;
  /** Where each of its letters begins, as far as that is known. */
  letters?: readonly number[];
}

export interface OcrLine {
  text: string;
  words: OcrWord[];
  /** Another reading of what stands in the lines before it, in which only searches look. */
  further?: boolean;
}

export type CaptureArea = 'screen' | 'window' | 'region';

export interface CaptureTarget {
  area: CaptureArea;
  region: PhysicalRect | null;
}

export interface CaptureState {
  status: 'idle' | 'capturing' | 'paused';
  guideId: string | null;
  area: CaptureArea;
  region: PhysicalRect | null;
  count: number;
  lastStep: Step | null;
  frameVisible: boolean;
  error: string | null;
}

export const idleCaptureState: CaptureState = {
  status: 'idle',
  guideId: null,
  area: 'screen',
  region: null,
  count: 0,
  lastStep: null,
  frameVisible: true,
  error: null,
};
