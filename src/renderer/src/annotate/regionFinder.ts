import type { BlurMark } from '@shared/annotations';
import { blurDeviation } from '@shared/annotations/blurDeviation';
import { lettersUnder } from '@shared/annotations/lettersUnder';
import type { Rect, Size } from '@shared/geometry';
import { drawArea, pixelate } from './pixelate';
import type { HiddenRegion, HiddenRegions } from './renderContext';

export function deviationOf(blur: BlurMark, hidden: HiddenRegions, screenshot: Size): number {
  return blurDeviation(hidden.get(blur.id)?.letters ?? blur, screenshot);
}

/**
 * Answers what finds the hidden regions of a picture. Between two calls it remembers what it read. A region to pixelate
 * that cannot be read has no copy and is covered instead.
 */
export function regionFinder(image: ImageBitmap) {
  const size = { width: image.width, height: image.height };
  let known = new Map<string, unknown>();
  /** The same for all areas: many new ones, or one of the picture's size, would make the page stand still. */
  const canvas = document.createElement('canvas');
  return (blurs: readonly BlurMark[]): HiddenRegions => {
    const used = new Map<string, unknown>();
    function once<T>(key: string, find: () => T): T {
      const found = [used, known].find((answers) => answers.has(key))?.get(key) ?? find();
      used.set(key, found);
      return found as T;
    }
    const read = (area: Rect) =>
      once(`${area.x} ${area.y} ${area.width} ${area.height}`, () => {
        const { width, height } = area;
        return drawArea(image, area, area, canvas).getImageData(0, 0, width, height).data;
      });
    const regions = new Map<string, HiddenRegion>();
    for (const blur of blurs.filter(({ mode }) => mode !== 'solid')) {
      try {
        const letters = lettersUnder(blur, blurs, { ...size, read });
        const key = JSON.stringify([blur.x, blur.y, blur.width, blur.height, letters]);
        const copy = blur.mode === 'pixelate' ? once(key, () => pixelate(image, blur, letters)) : undefined;
        regions.set(blur.id, { letters, copy });
      } catch (error) {
        console.warn('[renderer] Could not read a region to hide', error);
      }
    }
    known = used;
    return regions;
  };
}
