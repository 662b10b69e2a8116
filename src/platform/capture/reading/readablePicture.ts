import sharp, { type Sharp } from 'sharp';
import { inkOnly } from './inkOnly';
import { erasePhotographs, INK } from './photographs';

/** Above this a screen is dense enough for its letters to be read as they are. */
const MOST_ENLARGED = 4_200_000;
const ENLARGE = 2;
const ENLARGE_SMOOTH = 2.5;
const SMOOTHING = 1.1;

/** Longer runs of ink are grid lines and borders, which OCR takes for letters. */
const LONGEST_STROKE = 45;
const LONGEST_STROKE_DENSE = 90;

/** At least twice the strokes of large print, and lower than a title bar. */
const SURROUNDINGS = 13;
const SURROUNDINGS_DENSE = 27;

/** A camera's picture has more pixels than its texts need, and grain that looks like print. */
const SHRUNK_PIXELS = 1_500_000;
const GRAIN = 1.2;

export interface GreyPicture {
  /** One byte a pixel. */
  grey: Buffer;
  width: number;
  height: number;
}

/**
 * How a picture is prepared: dark letters on white wherever they stood, be it a dark menu, a coloured button or pale
 * print; the same without rules, larger, and with the steps of small bitmap fonts rounded off; or as it is.
 */
export type Preparation = 'plain' | 'smooth' | 'untouched';

export interface Enlarged {
  png: Buffer;
  /** Pixels of the prepared picture for one of its own. */
  scale: number;
}

export interface ReadablePicture extends GreyPicture {
  enlarged(preparation: Preparation): Promise<Enlarged>;
}

export async function readablePicture(path: string): Promise<ReadablePicture> {
  const file = sharp(path);
  // The engine ignores the camera's note of the way up in WebP, and boxes must lie where pages show the text.
  const upright = (await file.metadata()).format === 'webp' ? file : file.autoOrient();
  const image = upright.flatten({ background: '#fff' }).greyscale().raw();
  const { data: grey, info } = await image.toBuffer({ resolveWithObject: true });
  return pictureOf({ grey, width: info.width, height: info.height });
}

export async function pictureOf(picture: GreyPicture): Promise<ReadablePicture> {
  const { grey, width, height } = picture;
  const dense = width * height > MOST_ENLARGED;
  const ink = await inkOnly(grey, width, height, dense ? SURROUNDINGS_DENSE : SURROUNDINGS);
  const isPhotograph = erasePhotographs(ink, width, height);
  const longest = dense ? LONGEST_STROKE_DENSE : LONGEST_STROKE;
  const prepared = {
    plain: () => ink,
    smooth: () => withoutRules(ink, width, height, longest),
    untouched: () => grey,
  };
  const enlarged = async (preparation: Preparation) => {
    if (isPhotograph) return shrunk(picture);
    const smooth = preparation === 'smooth';
    const scale = dense ? 1 : smooth ? ENLARGE_SMOOTH : ENLARGE;
    const raw = { width, height, channels: 1 } as const;
    const large = sharp(prepared[preparation](), { raw }).resize({
      width: Math.round(width * scale),
      kernel: 'cubic',
    });
    return { png: await pngOf(smooth && scale > 1 ? large.blur(SMOOTHING) : large), scale };
  };
  return { ...picture, enlarged };
}

/** As it is, but without grain. */
async function shrunk({ grey, width, height }: GreyPicture): Promise<Enlarged> {
  const scale = Math.min(1, Math.sqrt(SHRUNK_PIXELS / (width * height)));
  const raw = { width, height, channels: 1 } as const;
  // Within one pipeline the picture would be blurred only after it has shrunk.
  const even = await sharp(grey, { raw }).blur(GRAIN).toColourspace('b-w').raw().toBuffer();
  return { png: await pngOf(sharp(even, { raw }).resize({ width: Math.round(width * scale) })), scale };
}

const pngOf = (image: Sharp) => image.toColourspace('b-w').png({ compressionLevel: 1 }).toBuffer();

function withoutRules(ink: Buffer, width: number, height: number, longest: number): Buffer {
  const clean = Buffer.from(ink);
  const clear = (first: number, step: number, length: number) => {
    for (let at = 0, run = 0; at <= length; at++) {
      if (at < length && ink[first + at * step]! < INK) {
        run++;
        continue;
      }
      if (run > longest) for (let back = 1; back <= run; back++) clean[first + (at - back) * step] = 255;
      run = 0;
    }
  };
  for (let y = 0; y < height; y++) clear(y * width, 1, width);
  for (let x = 0; x < width; x++) clear(x, width, height);
  return clean;
}
