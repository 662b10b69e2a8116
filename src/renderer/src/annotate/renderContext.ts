import type { BlurMark } from '@shared/annotations';

/** Pictures of pixelated regions, as data addresses by the region's id. */
export type PixelatedCopies = ReadonlyMap<string, string>;

/** What the marks of one drawing share. */
export interface RenderContext {
  /** Names the screenshot, which blurs and magnifiers show again. */
  screenshotId: string;
  width: number;
  height: number;
  blurFilterId: string;
  /** Every blurred region of the step, in list order. */
  blurs: readonly BlurMark[];
  pixelated: PixelatedCopies;
  assetUrl(file: string): string;
}
