import type { BlurMark } from '@shared/annotations';
import { areNear } from '@shared/annotations/lettersUnder';
import { useEffect, useMemo, useState } from 'react';
import { regionFinder } from './regionFinder';
import type { HiddenRegions } from './renderContext';

const none: HiddenRegions = new Map();

/** A blur on its own is drawn without knowing the pixels under it. */
const needsPixels = (blur: BlurMark, blurs: readonly BlurMark[]) =>
  blur.mode === 'pixelate' || blurs.some((other) => other !== blur && areNear(blur, other));

/** Unlike an image element, it is decoded away from the page's thread. */
const readBitmap = async (address: string) => createImageBitmap(await (await fetch(address)).blob());

/** The hidden regions of a drawing on screen. */
export function useHiddenRegions(imageUrl: string, blurs: readonly BlurMark[], skip: boolean): HiddenRegions {
  const [read, setRead] = useState<{ imageUrl: string; find: ReturnType<typeof regionFinder> }>();
  const isNeeded = !skip && blurs.some((blur) => needsPixels(blur, blurs));

  useEffect(() => {
    if (!isNeeded) return;
    let isShown = true;
    readBitmap(imageUrl).then(
      (bitmap) => isShown && setRead({ imageUrl, find: regionFinder(bitmap) }),
      (error) => console.warn('[renderer] Could not read a screenshot with blurs', error),
    );
    return () => {
      isShown = false;
    };
  }, [imageUrl, isNeeded]);

  const find = isNeeded && read?.imageUrl === imageUrl ? read.find : null;
  return useMemo(() => find?.(blurs) ?? none, [find, blurs]);
}
