import type { Size } from '@shared/geometry';
import { useState } from 'react';
import { useImageLoad } from '@/lib/useImageLoad';

interface LoadedImage {
  url: string;
  size: Size;
  file: string;
}

/** Of each file seen so far: a picture that is drawn again takes up its room at once. */
const sizes = new Map<string, Size>();

/**
 * The image to draw for a file whose address changes now and then: the last one, until the new address is
 * loaded. That of another file never stays, as the marks that hide its secrets may be gone.
 */
export function useSteadyImage(url: string | null, file: string) {
  const { size, failed } = useImageLoad(url);
  const [last, setLast] = useState<LoadedImage | null>(null);
  if (url && size && last?.url !== url) {
    sizes.set(file, size);
    setLast({ url, size, file });
  }
  const known = sizes.get(file);
  const shown = last?.file === file ? last : url && known ? { url, size: known } : null;
  return { shown, failed };
}
