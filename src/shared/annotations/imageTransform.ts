import type { ImagePoint, ImageRect, Size } from '../geometry';
import type { RefitEdits } from '../library';
import { centerOf, rectFromPoints } from '../rects';
import type { Annotation } from '.';
import { bounds, bubbleBox, mapPoints } from './geometry';
import { isWhole } from './parts';

/** In this file `size` is always the picture's size before the turn. */
export const TURNS = ['rotate-right', 'rotate-left', 'flip-horizontal', 'flip-vertical'] as const;
export type Turn = (typeof TURNS)[number];

/** How a picture came to be from another one. */
export interface Turned {
  picture: string;
  turn: Turn;
  /** Of that picture. */
  size: Size;
}

const isFlip = (turn: Turn) => turn === 'flip-horizontal' || turn === 'flip-vertical';

export function turnedSize(turn: Turn, { width, height }: Size): Size {
  return isFlip(turn) ? { width, height } : { width: height, height: width };
}

export function turnPoint(turn: Turn, { x, y }: ImagePoint, { width, height }: Size): ImagePoint {
  switch (turn) {
    case 'rotate-right':
      return { x: height - y, y: x };
    case 'rotate-left':
      return { x: y, y: width - x };
    case 'flip-horizontal':
      return { x: width - x, y };
    case 'flip-vertical':
      return { x, y: height - y };
  }
}

export function turnRect(turn: Turn, r: ImageRect, size: Size): ImageRect {
  const opposite = { x: r.x + r.width, y: r.y + r.height };
  return rectFromPoints(turnPoint(turn, r, size), turnPoint(turn, opposite, size));
}

/** The new corner of a box that follows its centre but must not lie on its side. */
function upright(turn: Turn, box: ImageRect, size: Size): ImagePoint {
  const center = turnPoint(turn, centerOf(box), size);
  const room = turnedSize(turn, size);
  const start = (middle: number, length: number, limit: number) =>
    length > limit ? middle - length / 2 : Math.min(Math.max(0, middle - length / 2), limit - length);
  return { x: start(center.x, box.width, room.width), y: start(center.y, box.height, room.height) };
}

export function turnAnnotation(turn: Turn, a: Annotation, size: Size): Annotation {
  if (!isWhole(a)) return a;
  const point = (p: ImagePoint) => turnPoint(turn, p, size);
  switch (a.kind) {
    case 'arrow':
      return { ...mapPoints(a, point), ...(a.bend && isFlip(turn) ? { bend: -a.bend } : {}) };
    case 'pen':
    case 'cursor':
    case 'badge':
    case 'stamp':
      return mapPoints(a, point);
    case 'click-marker':
      return a.shape === 'outline' ? { ...a, ...turnRect(turn, bounds(a), size) } : mapPoints(a, point);
    case 'callout': {
      const tail = point({ x: a.tailX, y: a.tailY });
      return { ...a, ...upright(turn, bubbleBox(a), size), tailX: tail.x, tailY: tail.y };
    }
    case 'magnify':
      // Both boxes, so that the lens does not stretch what it shows.
      return { ...a, ...turnRect(turn, a, size), source: turnRect(turn, a.source, size) };
    case 'text':
    case 'image':
    case 'keys':
      return { ...a, ...upright(turn, bounds(a), size) };
    default:
      return { ...a, ...turnRect(turn, a, size) };
  }
}

/** Everything of a step that is measured in pixels of its screenshot. */
export function turnStep(
  turn: Turn,
  { annotations, crop, click, capture }: RefitEdits,
  size: Size,
): RefitEdits {
  const element = capture?.element;
  return {
    annotations: annotations.map((mark) => turnAnnotation(turn, mark, size)),
    crop: crop && turnRect(turn, crop, size),
    click: click && turnPoint(turn, click, size),
    capture: element?.bounds
      ? { ...capture, element: { ...element, bounds: turnRect(turn, element.bounds, size) } }
      : capture,
  };
}
