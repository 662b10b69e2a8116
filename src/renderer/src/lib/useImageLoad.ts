import type { Size } from '@shared/geometry';
import { useEffect, useState } from 'react';

interface ImageLoad {
  /** The image's own size once it is loaded. */
  size: Size | null;
  failed: boolean;
}

const loading: ImageLoad = { size: null, failed: false };

/** Loads the image at `url`; the answer is always about the current address. */
export function useImageLoad(url: string | null): ImageLoad {
  const [result, setResult] = useState({ url, ...loading });

  useEffect(() => {
    if (!url) return;
    const image = new Image();
    image.onload = () =>
      setResult({ url, size: { width: image.naturalWidth, height: image.naturalHeight }, failed: false });
    image.onerror = () => setResult({ url, size: null, failed: true });
    image.src = url;
    return () => {
      image.onload = null;
      image.onerror = null;
    };
  }, [url]);

  return result.url === url ? result : loading;
}
