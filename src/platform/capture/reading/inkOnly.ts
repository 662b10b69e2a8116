import sharp from 'sharp';
import { type GreyPicture, lostLetters } from './lostLetters';

const TILE = 24;
/** Less contrast is that of shadows and noise. */
const FAINTEST = 24;
/** How many times further away the background of large letters is looked for. */
const FURTHER = [4, 8];

/**
 * What stands out from its background, as dark on white. Pale print gets as dark as any other. `surroundings` is the
 * size of the square around a pixel that tells its background.
 */
export async function inkOnly(grey: Buffer, width: number, height: number, surroundings: number) {
  const picture = { grey, width, height };
  const [near, ...further] = await Promise.all(
    [1, ...FURTHER].map((step) => paperOf(picture, surroundings, step)),
  );
  const ink = contrastTo(near!, picture);
  // The thick strokes of large letters fill their surroundings, and pass for background themselves.
  for (const paper of further) {
    const letters = lostLetters(picture, paper, ink);
    const letterInk = letters.length > 0 ? contrastTo(paper, picture) : ink;
    for (const box of letters) {
      for (let y = box.y; y < box.y + box.height; y++) {
        const at = y * width + box.x;
        letterInk.copy(ink, at, at, at + box.width);
      }
    }
  }
  return ink;
}

/** A median drops the letters, but keeps the edges between two backgrounds. It looks at one pixel in `step`. */
async function paperOf(
  { grey, width, height }: GreyPicture,
  surroundings: number,
  step: number,
): Promise<Buffer> {
  const [across, down] = [Math.ceil(width / step), Math.ceil(height / step)];
  const scaled = { fit: 'fill', kernel: 'nearest' } as const;
  const paper = await sharp(grey, { raw: { width, height, channels: 1 } })
    .resize(across, down, scaled)
    .median(Math.min(surroundings, across, down))
    .toColourspace('b-w')
    .raw()
    .toBuffer();
  if (step === 1) return paper;
  return sharp(paper, { raw: { width: across, height: down, channels: 1 } })
    .resize(width, height, scaled)
    .toColourspace('b-w')
    .raw()
    .toBuffer();
}

function contrastTo(paper: Buffer, { grey, width, height }: GreyPicture): Buffer {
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
