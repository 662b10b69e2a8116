import type { DipRect } from '../geometry';

/** What the open region picker draws. Rectangles count from the monitor's top-left corner. */
export interface RegionPickerInit {
  /** The frozen screenshot as a data address. */
  imageUrl: string;
  /** "select" picks a capture's region, "simple" cuts a single screenshot. */
  mode: 'select' | 'simple';
  /** Physical pixels per page pixel on this monitor. */
  scale: number;
  initial: DipRect | null;
}

/** "full" is the whole monitor; null means cancelled. */
export type RegionPickerAnswer = DipRect | 'full' | null;
