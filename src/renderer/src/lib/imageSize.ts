import type { Size } from '@shared/geometry';

/** Null when the image fails to load. */
export function loadImage(
  url: string,
  crossOrigin: 'anonymous' | null = null,
): Promise<HTMLImageElement | null> {
  return new Promise((resolve) => {
    const image = new Image();
    image.crossOrigin = crossOrigin;
    image.onload = () => resolve(image);
    image.onerror = () => resolve(null);
    image.src = url;
  });
}

export async function imageSize(url: string): Promise<Size | null> {
  const image = await loadImage(url);
  return image && { width: image.naturalWidth, height: image.naturalHeight };
}
