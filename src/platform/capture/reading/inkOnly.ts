import sharp from 'sharp';
import type { PhysicalRect } from '../../types';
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
  const ink = Buffer.allocUnsafe(width * height);
  for (let y = 0; y < height; y += TILE) {
    for (let x = 0; x < width; x += TILE) {
      const tile = { x, y, width: Math.min(TILE, width - x), height: Math.min(TILE, height - y) };
      writeInk(ink, picture, near!, tile);
    }
  }
  // The thick strokes of large letters fill their surroundings, and pass for background themselves.
  for (const paper of further) {
    for (const letter of lostLetters(picture, paper, ink)) writeInk(ink, picture, paper, letter);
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

/** What stands out most in the area gets black. */
function writeInk(
  ink: Buffer,
  { grey, width }: GreyPicture,
  paper: Buffer,
  { x, y, width: length, height }: PhysicalRect,
): void {
  const first = y * width + x;
  const end = first + height * width;
  const contrast = (at: number) => Math.abs(grey[at]! - paper[at]!);
  let strongest = FAINTEST;
  for (let row = first; row < end; row += width) {
    for (let at = row; at < row + length; at++) strongest = Math.max(strongest, contrast(at));
  }
  for (let row = first; row < end; row += width) {
    for (let at = row; at < row + length; at++) ink[at] = 255 - (255 * contrast(at)) / strongest;
  }
}
