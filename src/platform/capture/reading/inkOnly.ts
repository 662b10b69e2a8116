import sharp, { type Sharp } from 'sharp';
import type { PhysicalRect } from '../../types';
import { type GreyPicture, lostLetters } from './lostLetters';

type Size = Pick<GreyPicture, 'width' | 'height'>;

const TILE = 24;
/** Less contrast is that of shadows and noise. */
const FAINTEST = 24;
/** The share of pixels that are paper even between dense letters. Where they differ, the picture is grainy. */
const SURE_PAPER = 0.2;
/** A camera's grain is weak, and nearly everywhere; what a screen shows around its texts is not. */
const MOST_GRAIN = 4;
const GRAINY = 0.65;
/** How many times as much the specks of the grain differ at most. */
const SPECKS = 16;
/** Most of the grain has less than this share of the specks' contrast, and is paper between letters too. */
const USUAL = 0.2;
/** How many times further away the background of large letters is looked for. */
const FURTHER = [4, 8];

/**
 * What stands out from its background, as dark on white. Pale print gets as dark as any other. `surroundings` is the
 * size of the square around a pixel that tells its background, of which one pixel in `density` is looked at.
 */
export async function inkOnly(
  grey: Buffer,
  width: number,
  height: number,
  surroundings: number,
  density = 1,
): Promise<Buffer> {
  const picture = { grey, width, height };
  const [near, ...further] = await Promise.all([
    paperOf(picture, surroundings, density, 2),
    ...FURTHER.map((step) => paperOf(picture, surroundings, step * density)),
  ]);
  const ink = Buffer.allocUnsafe(width * height);
  const tiles = tilesOf(picture);
  const grains = tiles.map((row) => row.map((tile) => grainOf(picture, near!, tile)));
  const all = grains.flat();
  const isGrainy = all.filter((grain) => grain > 1 && grain <= MOST_GRAIN).length > GRAINY * all.length;
  tiles.forEach((row, y) => {
    row.forEach((tile, x) => {
      const rows = grains.slice(Math.max(0, y - 1), y + 2);
      const around = rows.flatMap((row) => row.slice(Math.max(0, x - 1), x + 2));
      const specks = Math.max(FAINTEST, SPECKS * Math.min(MOST_GRAIN, ...around));
      writeInk(ink, picture, near!, tile, isGrainy ? specks : 0);
    });
  });
  // The thick strokes of large letters fill their surroundings, and pass for background themselves.
  for (const paper of further) {
    for (const letter of lostLetters(picture, paper, ink)) writeInk(ink, picture, paper, letter);
  }
  return ink;
}

/**
 * A median drops the letters, but keeps the edges between two backgrounds. It looks at one pixel in `step`. Of bold
 * letters it leaves spots, which another median drops.
 */
async function paperOf(
  { grey, width, height }: GreyPicture,
  surroundings: number,
  step: number,
  medians = 1,
): Promise<Buffer> {
  const small = { width: Math.ceil(width / step), height: Math.ceil(height / step) };
  const size = Math.min(surroundings, small.width, small.height);
  let paper = await resized(grey, { width, height }, small);
  for (let done = 0; done < medians; done++)
    paper = await rawOf(sharp(paper, { raw: { ...small, channels: 1 } }).median(size));
  return resized(paper, small, { width, height });
}

const rawOf = (image: Sharp) => image.toColourspace('b-w').raw().toBuffer();

async function resized(grey: Buffer, from: Size, to: Size): Promise<Buffer> {
  if (from.width === to.width && from.height === to.height) return grey;
  return rawOf(
    sharp(grey, { raw: { ...from, channels: 1 } }).resize({ ...to, fit: 'fill', kernel: 'nearest' }),
  );
}

function tilesOf({ width, height }: Size): PhysicalRect[][] {
  const along = (length: number) =>
    Array.from({ length: Math.ceil(length / TILE) }, (_, index) => index * TILE).map(
      (start) => [start, Math.min(TILE, length - start)] as const,
    );
  const columns = along(width);
  return along(height).map(([y, height]) => columns.map(([x, width]) => ({ x, y, width, height })));
}

/** By how much the pixels that are surely paper differ from it. For weak grain, whole greys are too coarse. */
function grainOf({ grey, width }: GreyPicture, paper: Buffer, tile: PhysicalRect): number {
  const counts = new Uint16Array(256);
  const first = tile.y * width + tile.x;
  for (let row = first; row < first + tile.height * width; row += width) {
    for (let at = row; at < row + tile.width; at++) counts[Math.abs(grey[at]! - paper[at]!)]!++;
  }
  const sure = SURE_PAPER * tile.width * tile.height;
  let grain = 0;
  let below = 0;
  while (below + counts[grain]! < sure) below += counts[grain++]!;
  return grain + (sure - below) / counts[grain]!;
}

/** What stands out most in the area gets black. Where that is no more than `specks`, the area is blank. */
function writeInk(
  ink: Buffer,
  { grey, width }: GreyPicture,
  paper: Buffer,
  { x, y, width: length, height }: PhysicalRect,
  specks = 0,
): void {
  const first = y * width + x;
  const end = first + height * width;
  const contrast = (at: number) => Math.abs(grey[at]! - paper[at]!);
  let strongest = FAINTEST;
  for (let row = first; row < end; row += width) {
    for (let at = row; at < row + length; at++) strongest = Math.max(strongest, contrast(at));
  }
  // Weak grain does no harm, and small print needs all its shades.
  const white = specks > FAINTEST ? USUAL * specks : 0;
  const range = strongest <= specks ? Infinity : strongest - white;
  for (let row = first; row < end; row += width) {
    for (let at = row; at < row + length; at++)
      ink[at] = 255 - (255 * Math.max(0, contrast(at) - white)) / range;
  }
}
