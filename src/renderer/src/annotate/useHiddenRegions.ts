import type { BlurMark } from '@shared/annotations';
import { areNear } from '@shared/annotations/lettersUnder';
import { useEffect, useMemo, useState } from 'react';
import { regionFinder } from './regionFinder';
import type { HiddenRegions } from './renderContext';

const none: HiddenRegions = new Map();

/** A blur on its own is drawn without knowing the pixels under it. */
const needsPixels = (blur: BlurMark, blurs: readonly BlurMark[]) =>
  blur.mode === 'pixelate' || blurs.some((other) => other !== blur && areNear(blur, other));

/** The hidden regions of a drawing on screen. */
export function useHiddenRegions(imageUrl: string, blurs: readonly BlurMark[], skip: boolean): HiddenRegions {
  const [read, setRead] = useState<{ imageUrl: string; find: ReturnType<typeof regionFinder> }>();
  const isNeeded = !skip && blurs.some((blur) => needsPixels(blur, blurs));

  useEffect(() => {
    if (!isNeeded) return;
    const image = new Image();
    image.crossOrigin = 'anonymous';
    image.onload = () => setRead({ imageUrl, find: regionFinder(image) });
    image.src = imageUrl;
    return () => {
      image.onload = null;
    };
  }, [imageUrl, isNeeded]);

  const find = isNeeded && read?.imageUrl === imageUrl ? read.find : null;
  return useMemo(() => find?.(blurs) ?? none, [find, blurs]);
}
