import type { BlurMark } from '@shared/annotations';
import { blurDeviation } from '@shared/annotations/blurDeviation';
import { lettersUnder } from '@shared/annotations/lettersUnder';
import type { Rect, Size } from '@shared/geometry';
import { drawArea, pixelate } from './pixelate';
import type { HiddenRegion, HiddenRegions } from './renderContext';

export function deviationOf(blur: BlurMark, hidden: HiddenRegions, screenshot: Size): number {
  return blurDeviation(hidden.get(blur.id)?.letters ?? blur, screenshot);
}

/** A region to pixelate that cannot be read has no copy and is covered instead. */
export function hideRegions(
  image: HTMLImageElement | ImageBitmap,
  blurs: readonly BlurMark[],
): HiddenRegions {
  const { width, height } = image;
  const read = (area: Rect) => drawArea(image, area, area).getImageData(0, 0, area.width, area.height).data;
  const seeThrough = blurs.filter(({ mode }) => mode !== 'solid');
  const regions = new Map<string, HiddenRegion>();
  for (const blur of seeThrough) {
    try {
      const letters = lettersUnder(blur, seeThrough, { width, height, read });
      const copy = blur.mode === 'pixelate' ? pixelate(image, blur, letters) : undefined;
      regions.set(blur.id, { letters, copy });
    } catch (error) {
      console.warn('[renderer] Could not read a region to hide', error);
    }
  }
  return regions;
}
