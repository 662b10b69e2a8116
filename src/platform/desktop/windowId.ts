import type { AppWindow } from '../types';

/** The X server's id of a window; null before it has opened. */
export function windowIdOf(window: AppWindow): number | null {
  const [, id] = window.getMediaSourceId().split(':');
  return id ? Number(id) : null;
}
