import sharp from 'sharp';
import { inkOnly } from './inkOnly';
import { eraseWaves } from './wavyLines';

/** Above this a screen is dense enough for its letters to be read as they are. */
const MOST_ENLARGED = 4_200_000;
const ENLARGE = 2;
const ENLARGE_SMOOTH = 2.5;
const SMOOTHING = 1.1;

/** Longer runs of ink are grid lines and borders, which OCR takes for letters. */
const LONGEST_STROKE = 45;
const LONGEST_STROKE_DENSE = 90;
const INK = 225;

/** At least twice the strokes of large print, and lower than a title bar. */
const SURROUNDINGS = 13;

export interface Enlarged {
  png: Buffer;
  /** Pixels of the prepared picture for one of its own. */
  scale: number;
}

export interface ReadablePicture {
  /** The picture's own size. */
  width: number;
  height: number;
  /** "smooth" is larger, without rules, and rounds off the steps of small bitmap fonts. */
  enlarged(kind: 'plain' | 'smooth'): Promise<Enlarged>;
  /** One byte a pixel, as `ink` has it too. */
  grey: Buffer;
  /** Dark on white. */
  ink: Buffer;
}

/**
 * A screenshot as text recognition reads it best: large, and dark letters on white wherever they stood, be it a
 * dark menu, a coloured button or pale print.
 */
export async function readablePicture(path: string): Promise<ReadablePicture> {
  const file = sharp(path);
  // The engine ignores the camera's note of the way up in WebP, and boxes must lie where pages show the text.
  const upright = (await file.metadata()).format === 'webp' ? file : file.autoOrient();
  const image = upright.flatten({ background: '#fff' });
  const [rgb, { data: grey, info }] = await Promise.all([
    image.clone().toColourspace('srgb').raw().toBuffer(),
    image.clone().greyscale().raw().toBuffer({ resolveWithObject: true }),
  ]);
  const picture = await pictureOf(grey, info.width, info.height);
  eraseWaves(picture.ink, { ...picture, rgb });
  return picture;
}

export async function pictureOf(grey: Buffer, width: number, height: number): Promise<ReadablePicture> {
  const dense = width * height > MOST_ENLARGED;
  const ink = await inkOnly(grey, width, height, SURROUNDINGS, dense ? 2 : 1);
  const longest = dense ? LONGEST_STROKE_DENSE : LONGEST_STROKE;
  const enlarged = async (kind: 'plain' | 'smooth') => {
    const smooth = kind === 'smooth';
    const scale = dense ? 1 : smooth ? ENLARGE_SMOOTH : ENLARGE;
    const raw = { width, height, channels: 1 } as const;
    const large = sharp(smooth ? withoutRules(ink, width, height, longest) : ink, { raw }).resize({
      width: Math.round(width * scale),
      kernel: 'cubic',
    });
    const png = await (smooth && scale > 1 ? large.blur(SMOOTHING) : large)
      .toColourspace('b-w')
      .png({ compressionLevel: 1 })
      .toBuffer();
    return { png, scale };
  };
  return { width, height, grey, ink, enlarged };
}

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
