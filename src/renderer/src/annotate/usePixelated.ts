import type { BlurMark } from '@shared/annotations';
import { useEffect, useEffectEvent, useState } from 'react';
import { pixelateRegions } from './pixelate';
import type { PixelatedCopies } from './renderContext';

const none: PixelatedCopies = new Map();

/** Pixelated copies for a drawing on screen; after a change the old ones stay until the new ones are made. */
export function usePixelated(imageUrl: string, regions: readonly BlurMark[], skip: boolean): PixelatedCopies {
  const [copies, setCopies] = useState(none);
  const boxes = regions.map((r) => [r.id, ...[r.x, r.y, r.width, r.height].map(Math.round)]);
  const key = skip || regions.length === 0 ? '' : JSON.stringify(boxes);
  const pixelate = useEffectEvent((image: HTMLImageElement) => setCopies(pixelateRegions(image, regions)));

  useEffect(() => {
    if (!key) return;
    const image = new Image();
    image.crossOrigin = 'anonymous';
    image.onload = () => pixelate(image);
    image.src = imageUrl;
    return () => {
      image.onload = null;
    };
  }, [imageUrl, key]);

  return copies;
}
