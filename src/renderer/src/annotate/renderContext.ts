import type { Size } from '@shared/geometry';

export interface HiddenRegion {
  letters: Size;
  /** Its pixelated picture as a data address. */
  copy?: string;
}

/** What the pixels under blurs tell, by the blur's id. */
export type HiddenRegions = ReadonlyMap<string, HiddenRegion>;

/** What the marks of one drawing share. */
export interface RenderContext {
  /** Names the screenshot, which blurs and magnifiers show again. */
  screenshotId: string;
  /** Names the blurred regions, which magnifiers show again. */
  blursId: string;
  width: number;
  height: number;
  hidden: HiddenRegions;
  assetUrl(file: string): string;
}
