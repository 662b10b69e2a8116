import type { ImagePoint } from '@shared/geometry';
import { loadImage } from '@/lib/imageSize';

const MAX_KEPT = 4;

/** Decoded screenshots by address, the oldest first. */
const canvases = new Map<string, Promise<OffscreenCanvasRenderingContext2D | null>>();

async function decode(url: string) {
  const image = await loadImage(url, 'anonymous');
  if (!image) return null;
  const context = new OffscreenCanvas(image.naturalWidth, image.naturalHeight).getContext('2d', {
    willReadFrequently: true,
  });
  context?.drawImage(image, 0, 0);
  return context;
}

function contextFor(url: string) {
  const context = canvases.get(url) ?? decode(url);
  canvases.set(url, context);
  for (const old of [...canvases.keys()].slice(0, -MAX_KEPT)) canvases.delete(old);
  return context;
}

/** The colour of the image file's own pixel as "#rrggbb"; null when it can't be read. */
export async function samplePixel(url: string, { x, y }: ImagePoint): Promise<string | null> {
  try {
    const pixel = (await contextFor(url))?.getImageData(Math.floor(x), Math.floor(y), 1, 1).data;
    return pixel
      ? `#${Array.from(pixel.slice(0, 3), (value) => value.toString(16).padStart(2, '0')).join('')}`
      : null;
  } catch {
    return null;
  }
}
