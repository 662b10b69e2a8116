import type { RegionPickerAnswer, RegionPickerInit } from '../regionPicker';
import { operations } from './operations';

/** What the open region picker asks of the core. */
export interface OverlayApi {
  /** Fails when no picker is open. */
  init(): Promise<RegionPickerInit>;
  done(answer: RegionPickerAnswer): Promise<void>;
}

export const overlayMethods = operations<OverlayApi>()('init', 'done');
