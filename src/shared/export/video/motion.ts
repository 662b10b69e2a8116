import { defaultExportOptions, type VideoOptions } from '../options';
import { num } from '../safeValues';

/** Allowed zoom factors. */
export const ZOOM_RANGE = { min: 1.2, max: 3 };
/** Allowed durations of the zoom movement, in seconds. */
export const MOVE_RANGE = { min: 0.8, max: 3 };

export interface Motion {
  amount: number;
  /** Seconds to zoom in. */
  move: number;
  /** Seconds to zoom back out. */
  out: number;
}

function within(value: number | undefined, fallback: number, { min, max }: typeof ZOOM_RANGE): number {
  return value !== undefined && Number.isFinite(value) ? num(value, min, max) : fallback;
}

/** The camera's motion. Older presets hold neither an amount nor a time. */
export function motionOf(video: Partial<Pick<VideoOptions, 'zoomAmount' | 'zoomSeconds'>>): Motion {
  const { zoomAmount, zoomSeconds } = defaultExportOptions.video;
  const move = within(video.zoomSeconds, zoomSeconds, MOVE_RANGE);
  return { amount: within(video.zoomAmount, zoomAmount, ZOOM_RANGE), move, out: Math.max(0.8, 0.85 * move) };
}
