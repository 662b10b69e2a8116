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
export function regionFinder(image: HTMLImageElement | ImageBitmap) {
  const size = { width: image.width, height: image.height };
  let known = new Map<string, unknown>();
  /** One drawing for all areas: each costs a moment in which the page stands still. */
  let whole: CanvasRenderingContext2D | undefined;
  return (blurs: readonly BlurMark[]): HiddenRegions => {
    const used = new Map<string, unknown>();
    function once<T>(key: string, find: () => T): T {
      const found = [used, known].find((answers) => answers.has(key))?.get(key) ?? find();
      used.set(key, found);
      return found as T;
    }
    const read = ({ x, y, width, height }: Rect) =>
      once(`${x} ${y} ${width} ${height}`, () => {
        whole ??= drawArea(image, { x: 0, y: 0, ...size }, size);
        return whole.getImageData(x, y, width, height).data;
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
