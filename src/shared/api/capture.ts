import type { CaptureState, CaptureTarget } from '../capture';
import type { HotkeyStatus } from '../capture/hotkeys';
import type { PhysicalRect } from '../geometry';
import type { Step } from '../records';
import { operations } from './operations';

export interface CaptureApi {
  state(): Promise<CaptureState>;
  start(guideId: string, target: CaptureTarget): Promise<CaptureState>;
  pause(): Promise<void>;
  resume(): Promise<void>;
  finish(): Promise<void>;
  captureNow(): Promise<void>;
  undoLast(): Promise<void>;
  setFrameVisible(visible: boolean): Promise<void>;
  pickRegion(): Promise<PhysicalRect | null>;
  /** One screenshot as a new step; null when cancelled. */
  screenshotStep(guideId: string, after: string | null): Promise<Step | null>;
  /** The guide that the one-screenshot and start hotkeys act on; null for none. */
  setActiveGuide(guideId: string | null): Promise<void>;
  hotkeyStatus(): Promise<HotkeyStatus>;
  /** Until the recording ends, the keys of all hotkeys go to the page as others do. */
  recordHotkey(recording: boolean): Promise<void>;
}

export const captureMethods = operations<CaptureApi>()(
  'state',
  'start',
  'pause',
  'resume',
  'finish',
  'captureNow',
  'undoLast',
  'setFrameVisible',
  'pickRegion',
  'screenshotStep',
  'setActiveGuide',
  'hotkeyStatus',
  'recordHotkey',
);
