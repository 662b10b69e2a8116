import type { ImagePoint, ImageRect, Point } from '../geometry';
import { centerOf, rectContains, squareAround, unionRects } from '../rects';
import type { Annotation, ArrowMark, CalloutMark } from '.';
import { isWhole } from './parts';
import { distanceToSegment, passesNear, pointsBox, toPoints } from './polyline';
import { arrowStart, arrowTip, curvePoints, keysLayout } from './shapes';
import { textBoxHeight } from './text';

const arrowPoints = (a: ArrowMark): Point[] =>
  a.variant === 'curved' ? curvePoints(a) : [arrowStart(a), arrowTip(a)];

const flat = (points: Point[]) => points.flatMap(({ x, y }) => [x, y]);

/** How far a cursor's box reaches left of and above its hot spot. */
const CURSOR_MARGIN = 2;

export function bounds(a: Annotation): ImageRect {
  if (!isWhole(a)) return { x: 0, y: 0, width: 0, height: 0 };
  switch (a.kind) {
    case 'arrow':
      return pointsBox(flat(arrowPoints(a)));
    case 'pen':
      return pointsBox(a.points);
    case 'keys': {
      const { width, height } = keysLayout(a);
      return { x: a.x, y: a.y, width, height };
    }
    case 'badge':
    case 'stamp':
      return squareAround(a, a.size);
    case 'cursor':
      return { x: a.x - CURSOR_MARGIN, y: a.y - CURSOR_MARGIN, width: 18, height: 26 };
    case 'click-marker':
      return a.shape === 'outline'
        ? { x: a.x, y: a.y, width: a.width ?? a.size, height: a.height ?? a.size }
        : squareAround(a, a.size);
    case 'callout':
      return unionRects([bubbleBox(a), { x: a.tailX, y: a.tailY, width: 0, height: 0 }]) as ImageRect;
    default:
      return boxOf(a);
  }
}

function boxOf({ x, y, width, height }: ImageRect): ImageRect {
  return { x, y, width, height };
}

/** The box of a bubble as it is drawn, without its tail. */
export function bubbleBox(a: CalloutMark): ImageRect {
  return { ...boxOf(a), height: textBoxHeight(a) };
}

export function hitTest(a: Annotation, p: ImagePoint, tolerance = 6): boolean {
  if (!isWhole(a)) return false;
  switch (a.kind) {
    case 'arrow':
      return passesNear(arrowPoints(a), p, tolerance + a.style.strokeWidth);
    case 'pen':
      return passesNear(toPoints(a.points), p, tolerance + a.style.strokeWidth);
    case 'ellipse': {
      const [rx, ry] = [a.width / 2 + tolerance, a.height / 2 + tolerance];
      const center = centerOf(a);
      return rx > 0 && ry > 0 && ((p.x - center.x) / rx) ** 2 + ((p.y - center.y) / ry) ** 2 <= 1;
    }
    case 'callout': {
      const bubble = bubbleBox(a);
      return (
        rectContains(bubble, p, tolerance) ||
        distanceToSegment(p, centerOf(bubble), { x: a.tailX, y: a.tailY }) <= tolerance + 4
      );
    }
    default:
      return rectContains(bounds(a), p, tolerance);
  }
}

export function topmostAt(list: readonly Annotation[], p: ImagePoint, tolerance = 6): Annotation | undefined {
  return list.findLast((a) => hitTest(a, p, tolerance));
}

/** The same mark with every one of its points moved by `map`; a lens stays on its source. */
export function mapPoints<A extends Annotation>(a: A, map: (p: Point) => Point): A;
export function mapPoints(a: Annotation, map: (p: Point) => Point): Annotation {
  switch (a.kind) {
    case 'arrow': {
      const [start, tip] = [map(arrowStart(a)), map(arrowTip(a))];
      return { ...a, x1: start.x, y1: start.y, x2: tip.x, y2: tip.y };
    }
    case 'pen':
      return { ...a, points: flat(toPoints(a.points).map(map)) };
    default:
      return { ...a, ...map({ x: a.x, y: a.y }) };
  }
}

/** Moves a mark; of a magnifier the lens only. */
export function translate<A extends Annotation>(a: A, dx: number, dy: number): A;
export function translate(a: Annotation, dx: number, dy: number): Annotation {
  if (!isWhole(a)) return { ...a };
  const moved = mapPoints(a, ({ x, y }) => ({ x: x + dx, y: y + dy }));
  return moved.kind === 'callout' ? { ...moved, tailX: moved.tailX + dx, tailY: moved.tailY + dy } : moved;
}

/** Arrows are reshaped by their ends instead, cursors keep their size. */
export function resizable(a: Annotation): boolean {
  return a.kind !== 'arrow' && a.kind !== 'cursor';
}

/** Fits a mark into a new box. */
export function setBounds<A extends Annotation>(a: A, next: ImageRect): A;
export function setBounds(a: Annotation, next: ImageRect): Annotation {
  if (!isWhole(a)) return { ...a };
  const old = bounds(a);
  const sx = old.width === 0 ? 1 : next.width / old.width;
  const sy = old.height === 0 ? 1 : next.height / old.height;
  const fit = (p: Point): Point => ({ x: next.x + (p.x - old.x) * sx, y: next.y + (p.y - old.y) * sy });
  const side = Math.min(next.width, next.height);
  switch (a.kind) {
    case 'arrow':
    case 'pen':
      return mapPoints(a, fit);
    case 'badge':
    case 'stamp':
      return { ...a, ...centerOf(next), size: Math.max(10, side) };
    case 'cursor':
      return { ...a, x: next.x + CURSOR_MARGIN, y: next.y + CURSOR_MARGIN };
    case 'keys':
      return { ...a, x: next.x, y: next.y, size: Math.min(200, Math.max(14, a.size * sy)) };
    case 'click-marker':
      return a.shape === 'outline'
        ? { ...a, ...boxOf(next) }
        : { ...a, ...centerOf(next), size: Math.max(8, side) };
    case 'callout':
      return { ...a, ...fit(a), width: a.width * sx, height: a.height * sy };
    default:
      return { ...a, ...boxOf(next) };
  }
}
