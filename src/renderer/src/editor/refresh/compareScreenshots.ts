import { imageDifference } from '@shared/guideme/imageDifference';
import { loadImage } from '@/lib/imageSize';

const WIDTH = 96;
const HEIGHT = 60;

/** The difference score of two pictures; 1 when one is missing or does not load. */
export async function compareScreenshots(oldUrl: string | null, newUrl: string): Promise<number> {
  const [before, now] = await Promise.all([oldUrl && thumbnail(oldUrl), thumbnail(newUrl)]);
  return before && now ? imageDifference(before, now) : 1;
}

/** The grey values of the picture, scaled down. */
async function thumbnail(url: string): Promise<Uint8Array | null> {
  const image = await loadImage(url, 'anonymous');
  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d');
  if (!image || !context) return null;
  // Averages all pixels; the default would sample a few of them.
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, WIDTH, HEIGHT);
  const { data } = context.getImageData(0, 0, WIDTH, HEIGHT);
  return Uint8Array.from({ length: WIDTH * HEIGHT }, (_, pixel) =>
    Math.round((3 * data[4 * pixel]! + 6 * data[4 * pixel + 1]! + data[4 * pixel + 2]!) / 10),
  );
}
