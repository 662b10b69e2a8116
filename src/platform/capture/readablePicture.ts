import sharp from 'sharp';

/** Above this a screen is dense enough for its letters to be read as they are. */
const MOST_ENLARGED = 4_200_000;
const ENLARGE = 2;
const TILE = 24;
const CONTRAST = 1.5;

interface ReadablePicture {
  png: Buffer;
  /** The picture's own size. */
  width: number;
  height: number;
  /** Pixels of the prepared picture for one of its own. */
  scale: number;
}

/**
 * A screenshot as text recognition reads it best: large, and dark letters on white wherever they stood, be it a
 * dark menu, a coloured button or pale print.
 */
export async function readablePicture(path: string): Promise<ReadablePicture> {
  const { data, info } = await sharp(path)
    .autoOrient()
    .flatten({ background: '#fff' })
    .greyscale()
    .raw()
    .toBuffer({ resolveWithObject: true });
  const { width, height } = info;
  const scale = width * height <= MOST_ENLARGED ? ENLARGE : 1;
  const png = await sharp(inkOnly(data, width, height), { raw: { width, height, channels: 1 } })
    .resize({ width: width * scale, kernel: 'cubic' })
    .png({ compressionLevel: 1 })
    .toBuffer();
  return { png, width, height, scale };
}

/** How far each pixel is from the commonest grey around it, as dark on white. */
function inkOnly(grey: Buffer, width: number, height: number): Buffer {
  const ink = Buffer.allocUnsafe(width * height);
  for (let top = 0; top < height; top += TILE) {
    const bottom = Math.min(height, top + TILE);
    for (let left = 0; left < width; left += TILE) {
      const right = Math.min(width, left + TILE);
      const counts = new Uint16Array(256);
      for (let y = top; y < bottom; y++) {
        for (let x = left; x < right; x++) counts[grey[y * width + x]!]!++;
      }
      const paper = counts.indexOf(Math.max(...counts));
      for (let y = top; y < bottom; y++) {
        for (let x = left; x < right; x++) {
          const at = y * width + x;
          ink[at] = Math.max(0, 255 - Math.abs(grey[at]! - paper) * CONTRAST);
        }
      }
    }
  }
  return ink;
}
