import type { RegionPickerAnswer, RegionPickerInit } from '../capture/regionPicker';
import { operations } from './operations';

/** What the open region picker asks of the core. */
export interface OverlayApi {
  /** Fails when no picker is open. */
  init(): Promise<RegionPickerInit>;
  /** The picker has drawn the picture: its window can be shown. */
  ready(): Promise<void>;
  done(answer: RegionPickerAnswer): Promise<void>;
}

export const overlayMethods = operations<OverlayApi>()('init', 'ready', 'done');
