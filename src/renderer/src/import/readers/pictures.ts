import type { Cover, ImportedImage } from '@shared/docimport/document';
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

/** Word turns a photo by a setting of its own, not by the camera's, which Chromium always applies. */
function withoutCameraData(bytes: Uint8Array): Uint8Array {
  const copy = bytes.slice();
  const marker = new TextDecoder('latin1').decode(copy.subarray(0, 1 << 16)).indexOf('Exif\0\0');
  if (marker >= 0) copy[marker] = 0;
  return copy;
}

function paint(context: OffscreenCanvasRenderingContext2D, cover: Cover): void {
  const { width, height } = context.canvas;
  const [across, down] = [(cover.width * width) / 2, (cover.height * height) / 2];
  const [x, y] = [cover.x * width + across, cover.y * height + down];
  context.beginPath();
  if (cover.ellipse) context.ellipse(x, y, across, down, 0, 0, 2 * Math.PI);
  else context.rect(x - across, y - down, 2 * across, 2 * down);
  context.fillStyle = cover.color;
  context.fill();
}

/** The picture as its document shows it, in a type that the library stores. */
export async function storable({ edits = {}, ...picture }: ImportedImage): Promise<ImportedImage> {
  if (Object.keys(edits).length === 0 && usableImage(picture.bytes)) return picture;
  const { left = 0, top = 0, right = 0, bottom = 0 } = edits.crop ?? {};
  const { flip, quarterTurns = 0, covers = [] } = edits;
  const bitmap = await createImageBitmap(blobOf(withoutCameraData(picture.bytes), picture.mime));
  const width = Math.max(1, Math.round((1 - left - right) * bitmap.width));
  const height = Math.max(1, Math.round((1 - top - bottom) * bitmap.height));
  const context = quarterTurns % 2 ? newContext(height, width) : newContext(width, height);
  const shown = context.canvas;
  // Whole pixels, so that nothing is resampled.
  context.imageSmoothingEnabled = false;
  context.translate(shown.width / 2, shown.height / 2);
  context.rotate((quarterTurns * Math.PI) / 2);
  context.scale(flip?.across ? -1 : 1, flip?.down ? -1 : 1);
  context.translate(-width / 2, -height / 2);
  context.drawImage(bitmap, -Math.round(left * bitmap.width), -Math.round(top * bitmap.height));
  bitmap.close();
  context.resetTransform();
  for (const cover of covers) paint(context, cover);
  return { bytes: await pngBytes(shown), mime: 'image/png' };
}
