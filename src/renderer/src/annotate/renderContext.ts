/** Pictures of pixelated regions, as data addresses by the region's id. */
export type PixelatedCopies = ReadonlyMap<string, string>;

/** What the marks of one drawing share. */
export interface RenderContext {
  /** Names the screenshot, which blurs and magnifiers show again. */
  screenshotId: string;
  /** Names the blurred regions, which magnifiers show again. */
  blursId: string;
  width: number;
  height: number;
  pixelated: PixelatedCopies;
  assetUrl(file: string): string;
}
