import type { ImportedImage } from '@shared/docimport/document';
import type { Rect } from '@shared/geometry';
import { usableImage } from '@shared/imageInfo';

export const blobOf = (bytes: Uint8Array, type: string) =>
  new Blob([bytes as Uint8Array<ArrayBuffer>], { type });

/** A context whose pixels stay in main memory, because they are read back at once. */
export function newContext(width: number, height: number): OffscreenCanvasRenderingContext2D {
  const side = (length: number) => Math.max(1, Math.round(length));
  return new OffscreenCanvas(side(width), side(height)).getContext('2d', { willReadFrequently: true })!;
}

export function pixelsOf(bitmap: ImageBitmap): Uint8ClampedArray<ArrayBuffer> {
  const context = newContext(bitmap.width, bitmap.height);
  context.drawImage(bitmap, 0, 0);
  return context.getImageData(0, 0, bitmap.width, bitmap.height).data;
}

export async function pngBytes(canvas: OffscreenCanvas): Promise<Uint8Array> {
  const png = await canvas.convertToBlob({ type: 'image/png' }).catch((cause) => {
    throw new Error('Could not save a picture', { cause });
  });
  return new Uint8Array(await png.arrayBuffer());
}

export async function cutOut(
  source: CanvasImageSource,
  { x, y, width, height }: Rect,
): Promise<ImportedImage> {
  const context = newContext(width, height);
  // Whole pixels, so that nothing is resampled.
  context.drawImage(source, -Math.round(x), -Math.round(y));
  return { bytes: await pngBytes(context.canvas), mime: 'image/png' };
}

/** The picture as its document shows it, in a type that the library stores. */
export async function storable(picture: ImportedImage): Promise<ImportedImage> {
  if (!picture.crop && usableImage(picture.bytes)) return picture;
  const { left = 0, top = 0, right = 0, bottom = 0 } = picture.crop ?? {};
  const bitmap = await createImageBitmap(blobOf(picture.bytes, picture.mime));
  const { width, height } = bitmap;
  return cutOut(bitmap, {
    x: left * width,
    y: top * height,
    width: (1 - left - right) * width,
    height: (1 - top - bottom) * height,
  }).finally(() => bitmap.close());
}
