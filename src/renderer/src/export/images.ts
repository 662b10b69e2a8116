/** The screenshot's file is gone or cannot be read. Exports leave such a picture out and say so. */
export class MissingImageError extends Error {
  override name = 'MissingImageError';
}

/** The resource at `url`, whole, as a data address. */
export async function dataUrl(url: string): Promise<string> {
  const response = await fetch(url);
  if (!response.ok) throw new MissingImageError(`Could not read image (${response.status})`);
  const blob = await response.blob();
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error('Could not read image'));
    reader.readAsDataURL(blob);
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
