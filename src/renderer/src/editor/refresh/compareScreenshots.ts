import { imageDifference } from '@shared/guideme/imageDifference';
import { loadImage } from '@/lib/imageSize';

/** Pictures are compared in ten by ten parts of this size: in a thumbnail of the whole, no word could be read. */
const PARTS = 10;
const WIDTH = 96;
const HEIGHT = 60;

/** The difference score of the most different part of two pictures; 1 when one is missing or does not load. */
export async function compareScreenshots(oldUrl: string | null, newUrl: string): Promise<number> {
  const [before, now] = await Promise.all([oldUrl && greyParts(oldUrl), greyParts(newUrl)]);
  return before && now ? Math.max(...before.map((part, index) => imageDifference(part, now[index]!))) : 1;
}

/** The grey values of each part of the picture. */
async function greyParts(url: string): Promise<Uint8Array[] | null> {
  const image = await loadImage(url, 'anonymous');
  const canvas = new OffscreenCanvas(PARTS * WIDTH, PARTS * HEIGHT);
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!image || !context) return null;
  // Averages all pixels; the default would sample a few of them.
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return Array.from({ length: PARTS * PARTS }, (_, part) => {
    const [x, y] = [(part % PARTS) * WIDTH, Math.floor(part / PARTS) * HEIGHT];
    const { data } = context.getImageData(x, y, WIDTH, HEIGHT);
    return Uint8Array.from({ length: WIDTH * HEIGHT }, (_, pixel) =>
      Math.round((3 * data[4 * pixel]! + 6 * data[4 * pixel + 1]! + data[4 * pixel + 2]!) / 10),
    );
  });
}
