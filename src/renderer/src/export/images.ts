/** The screenshot's file is gone or cannot be read. Exports leave such a picture out and say so. */
export class MissingImageError extends Error {
  override name = 'MissingImageError';
}

export async function readImage(url: string): Promise<Blob> {
  const response = await fetch(url);
  if (!response.ok) throw new MissingImageError(`Could not read image (${response.status})`);
  return response.blob();
}

/** The resource at `url`, whole, as a data address. */
export async function dataUrl(url: string): Promise<string> {
  return fileDataUrl(await readImage(url));
}

export function fileDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error('Could not read image'));
    reader.readAsDataURL(file);
  });
}

/** Closing the picture frees its memory, which the engine keeps for long after an `Image`. */
export function decodeImage(file: Blob): Promise<ImageBitmap> {
  return createImageBitmap(file).catch(() => {
    throw new MissingImageError('Could not load image');
  });
}

export function loadImage(src: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new MissingImageError('Could not load image'));
    image.src = src;
  });
}

const SLICE = 32_768;

export function toDataUri(bytes: Uint8Array, mime: string): string {
  let text = '';
  for (let start = 0; start < bytes.length; start += SLICE)
    text += String.fromCharCode(...bytes.subarray(start, start + SLICE));
  return `data:${mime};base64,${btoa(text)}`;
}
