import sharp from 'sharp';

const TILE = 24;
/** Less contrast is that of shadows and noise. */
const FAINTEST = 24;

/**
 * What stands out from its background, as dark on white. Pale print gets as dark as any other. `surroundings` is the
 * size of the square around a pixel that tells its background.
 */
export async function inkOnly(grey: Buffer, width: number, height: number, surroundings: number) {
  const raw = { width, height, channels: 1 } as const;
  // A median drops the letters, but keeps the edges between two backgrounds.
  const size = Math.min(surroundings, width, height);
  const paper = await sharp(grey, { raw }).median(size).toColourspace('b-w').raw().toBuffer();
  const contrast = (at: number) => Math.abs(grey[at]! - paper[at]!);
  const ink = Buffer.allocUnsafe(width * height);
  for (let top = 0; top < height; top += TILE) {
    const bottom = Math.min(height, top + TILE);
    for (let left = 0; left < width; left += TILE) {
      const right = Math.min(width, left + TILE);
      let strongest = FAINTEST;
      for (let y = top; y < bottom; y++) {
        for (let at = y * width + left; at < y * width + right; at++)
          strongest = Math.max(strongest, contrast(at));
      }
      for (let y = top; y < bottom; y++) {
        for (let at = y * width + left; at < y * width + right; at++)
          ink[at] = 255 - (255 * contrast(at)) / strongest;
      }
    }
  }
  return ink;
}
