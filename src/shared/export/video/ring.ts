import { easeSmooth } from './easing';
import type { Motion } from './motion';
import { LEAD_IN } from './scenes';

/** The highlight around the clicked control. */
export interface Ring {
  alpha: number;
  /** 1 while it stands fully out, 0 once it has closed in. */
  grow: number;
}

/** Seconds into a step's scene at which the ring starts to show: as the camera arrives, if it moves at all. */
export function ringDelay({ move }: Motion, zoom = true): number {
  return zoom ? LEAD_IN + move - 0.1 : LEAD_IN;
}

export function ringAt(local: number): Ring {
  const appear = easeSmooth(local / 0.45);
  return { alpha: appear * (0.92 + 0.08 * Math.cos(1.2 * Math.PI * local)), grow: 1 - appear };
}
