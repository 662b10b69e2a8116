import type { BlurMark } from '@shared/annotations';
import { areNear } from '@shared/annotations/lettersUnder';
import { useEffect, useEffectEvent, useState } from 'react';
import { hideRegions } from './hideRegions';
import type { HiddenRegions } from './renderContext';

const none: HiddenRegions = new Map();

/** A blur on its own is drawn without knowing the pixels under it. */
const needsPixels = (blur: BlurMark, blurs: readonly BlurMark[]) =>
  blur.mode === 'pixelate' || blurs.some((other) => other !== blur && areNear(blur, other));

/** The hidden regions of a drawing on screen; after a change the old ones stay until the new ones are known. */
export function useHiddenRegions(imageUrl: string, blurs: readonly BlurMark[], skip: boolean): HiddenRegions {
  const [regions, setRegions] = useState(none);
  const boxes = blurs.map((r) => [r.id, r.mode, ...[r.x, r.y, r.width, r.height].map(Math.round)]);
  const key = !skip && blurs.some((blur) => needsPixels(blur, blurs)) ? JSON.stringify(boxes) : '';
  const hide = useEffectEvent((image: HTMLImageElement) => setRegions(hideRegions(image, blurs)));

  useEffect(() => {
    if (!key) return;
    const image = new Image();
    image.crossOrigin = 'anonymous';
    image.onload = () => hide(image);
    image.src = imageUrl;
    return () => {
      image.onload = null;
    };
  }, [imageUrl, key]);

  return key ? regions : none;
}
