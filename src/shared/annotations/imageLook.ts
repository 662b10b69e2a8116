import type { ImageRect } from '../geometry';
import { growRect } from '../rects';

/** A screenshot's colour adjustment; 1 leaves a value as it is. */
export interface ImageLook {
  brightness: number;
  contrast: number;
  saturation: number;
  grayscale: boolean;
}

export const plainLook: ImageLook = { brightness: 1, contrast: 1, saturation: 1, grayscale: false };

/** A screenshot's decorative frame. */
export interface ImageFrame {
  style: 'none' | 'border' | 'background' | 'window';
  background: string;
  /** In percent of the picture's longer side, like `radius`. */
  padding: number;
  radius: number;
  shadow: boolean;
}

export const noFrame: ImageFrame = {
  style: 'none',
  background: 'sky',
  padding: 5,
  radius: 1.2,
  shadow: true,
};

interface FrameBackground {
  key: string;
  label: string;
  /** The gradient's colours, from the top-left to the bottom-right corner. */
  colors: readonly [string, string];
}

const SKY: FrameBackground = { key: 'sky', label: 'Sky', colors: ['#dbeafe', '#e0e7ff'] };

export const FRAME_BACKGROUNDS: readonly FrameBackground[] = [
  SKY,
  { key: 'ocean', label: 'Ocean', colors: ['#3b82f6', '#8b5cf6'] },
  { key: 'sunset', label: 'Sunset', colors: ['#fb923c', '#ec4899'] },
  { key: 'mint', label: 'Mint', colors: ['#6ee7b7', '#38bdf8'] },
  { key: 'slate', label: 'Slate', colors: ['#e2e8f0', '#cbd5e1'] },
  { key: 'night', label: 'Night', colors: ['#0f172a', '#334155'] },
  { key: 'white', label: 'White', colors: ['#ffffff', '#ffffff'] },
];

export function frameBackground(key: string): FrameBackground {
  return FRAME_BACKGROUNDS.find((background) => background.key === key) ?? SKY;
}

export function isPlainLook(look: ImageLook | null | undefined): boolean {
  return !look || (look.brightness === 1 && look.contrast === 1 && look.saturation === 1 && !look.grayscale);
}

interface LookFilter {
  saturate: number;
  /** Every colour channel, 0 to 1, becomes slope × channel + intercept. */
  slope: number;
  intercept: number;
}

export function lookFilter(look: ImageLook): LookFilter {
  return {
    saturate: look.grayscale ? 0 : look.saturation,
    slope: look.brightness * look.contrast,
    intercept: 0.5 - 0.5 * look.contrast,
  };
}

export interface FrameBox {
  /** The whole picture with its frame. */
  outer: ImageRect;
  /** The visible part of the screenshot. */
  inner: ImageRect;
  /** Height of the window title bar above `inner`. */
  bar: number;
  /** Corner radius of `inner`. */
  radius: number;
}

export function frameBox(view: ImageRect, frame: ImageFrame | null | undefined): FrameBox {
  if (!frame || frame.style === 'none') return { outer: view, inner: view, bar: 0, radius: 0 };
  const long = Math.max(view.width, view.height);
  const share = (percent: number) => Math.round((long * Math.max(0, percent)) / 100);
  const radius = share(frame.radius);
  if (frame.style === 'border') {
    const pad = Math.max(2, Math.round(long * 0.004));
    return { outer: growRect(view, pad), inner: view, bar: 0, radius };
  }
  const card = growRect(view, share(frame.padding));
  const bar = frame.style === 'window' ? Math.max(18, Math.round(long * 0.03)) : 0;
  return { outer: { ...card, y: card.y - bar, height: card.height + bar }, inner: view, bar, radius };
}
