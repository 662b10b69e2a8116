import type { SnapGuide } from '@shared/annotations/snapping';
import type { DipPoint, ImagePoint, ImageRect, Size } from '@shared/geometry';

export interface Pointer {
  at: ImagePoint;
  /** In the window. */
  client: DipPoint;
  shift: boolean;
  ctrl: boolean;
  alt: boolean;
}

/** What lasts from a press to its release. */
export interface Gesture {
  move(pointer: Pointer): void;
  release(pointer: Pointer): void;
}

/** What the overlay shows of the gesture under way. */
export interface Feedback {
  marquee?: ImageRect;
  wordArea?: ImageRect;
  guides?: SnapGuide[];
  panning?: boolean;
}

/** What a gesture knows of the canvas. */
export interface Stage {
  image: Size;
  imageUrl: string;
  /** Image pixels per screen pixel: tolerances look the same at every zoom. */
  k: number;
  show(feedback: Feedback): void;
  /** The crop that is being edited and not applied yet. */
  pendingCrop: ImageRect | null;
  setPendingCrop(crop: ImageRect | null): void;
}

/** `pressed` until the pointer has left the click threshold, `dragging` from then on. */
export type DragState = 'pressed' | 'dragging';

/** How near a mark a press takes it, in screen pixels. */
export const REACH = 6;

export function travel(from: Pointer, to: Pointer): { dx: number; dy: number } {
  return { dx: to.at.x - from.at.x, dy: to.at.y - from.at.y };
}

export function hasLeft(press: Pointer, pointer: Pointer, threshold: number): boolean {
  return Math.hypot(pointer.client.x - press.client.x, pointer.client.y - press.client.y) >= threshold;
}
