import type { Size } from '../../geometry';
import type { GifOptions } from '../options';
import { num } from '../safeValues';

export interface GifLayout extends Size {
  /** The caption bar takes the rest of the height. */
  pictureHeight: number;
  /** Sizes are designed for a GIF of 800 pixels; this scales them. */
  unit: number;
}

/** The GIF takes the median shape of its pictures. */
export function gifLayout(pictures: Size[], { width, captions }: GifOptions): GifLayout {
  const aspects = pictures.map((picture) => picture.width / picture.height).sort((a, b) => a - b);
  const pictureHeight = Math.round(width / num(aspects[aspects.length >> 1]!, 1.2, 2.2));
  const bar = captions ? Math.round(Math.max(56, 0.09 * width)) : 0;
  return { width, height: pictureHeight + bar, pictureHeight, unit: width / 800 };
}
