import type { Point } from '../geometry';
import type { ArrowMark, CalloutMark, KeysMark } from '.';

type ArrowLine = Pick<ArrowMark, 'x1' | 'y1' | 'x2' | 'y2'>;
type ArrowCurve = ArrowLine & Pick<ArrowMark, 'bend'>;

/** At most two decimals, as short as possible. */
export function fmt(value: number): string {
  return String(Math.round(value * 100) / 100);
}

const pointsText = (points: readonly Point[]) => points.map((p) => `${fmt(p.x)},${fmt(p.y)}`).join(' ');

export const arrowStart = (a: ArrowLine): Point => ({ x: a.x1, y: a.y1 });
export const arrowTip = (a: ArrowLine): Point => ({ x: a.x2, y: a.y2 });

/** Points given by their distance along a line and their distance from it. */
function alongLine(from: Point, to: Point) {
  const angle = Math.atan2(to.y - from.y, to.x - from.x);
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return (distance: number, side: number): Point => ({
    x: from.x + distance * cos - side * sin,
    y: from.y + distance * sin + side * cos,
  });
}

const distance = (a: Point, b: Point) => Math.hypot(b.x - a.x, b.y - a.y);

export function arrowHeadSize(strokeWidth: number): number {
  return Math.max(12, strokeWidth * 3.4);
}

export function headPolygon(from: Point, tip: Point, size: number): string {
  const at = alongLine(from, tip);
  const back = distance(from, tip) - size;
  return pointsText([tip, at(back, 0.55 * size), at(back, -0.55 * size)]);
}

/** Where a shaft stops so that it does not show past the triangular head on its tip. */
export function shaftEnd(from: Point, tip: Point, size: number): Point {
  const length = distance(from, tip);
  if (length < 1) return tip;
  const share = Math.max(0, (length - 0.8 * size) / length);
  return { x: from.x + (tip.x - from.x) * share, y: from.y + (tip.y - from.y) * share };
}

/** One wedge that widens towards its head. */
export function taperedArrowPolygon(a: ArrowLine, strokeWidth: number): string {
  const [start, tip] = [arrowStart(a), arrowTip(a)];
  const at = alongLine(start, tip);
  const size = arrowHeadSize(strokeWidth) * 1.15;
  const neck = Math.max(0, distance(start, tip) - size);
  const shaft = Math.max(1.5, strokeWidth * 0.8);
  const wing = size * 0.6;
  return pointsText([
    at(0, 0.5),
    at(neck, shaft),
    at(neck, wing),
    tip,
    at(neck, -wing),
    at(neck, -shaft),
    at(0, -0.5),
  ]);
}

export function curveControl(a: ArrowCurve): Point {
  const bend = a.bend ?? 0.25;
  return {
    x: (a.x1 + a.x2) / 2 - (a.y2 - a.y1) * bend,
    y: (a.y1 + a.y2) / 2 + (a.x2 - a.x1) * bend,
  };
}

export function curvePoints(a: ArrowCurve, steps = 24): Point[] {
  const control = curveControl(a);
  return Array.from({ length: steps + 1 }, (_, i) => {
    const t = i / steps;
    const [start, middle, end] = [(1 - t) ** 2, 2 * t * (1 - t), t ** 2];
    return {
      x: start * a.x1 + middle * control.x + end * a.x2,
      y: start * a.y1 + middle * control.y + end * a.y2,
    };
  });
}

type Side = 'top' | 'right' | 'bottom' | 'left';
type Bubble = Pick<CalloutMark, 'x' | 'y' | 'width' | 'height' | 'tailX' | 'tailY'>;

/** The side a bubble's tail leaves from; none when its tip lies inside the bubble. */
function tailSide({ x, y, width, height, tailX, tailY }: Bubble): Side | null {
  if (tailX > x && tailX < x + width && tailY > y && tailY < y + height) return null;
  const across = (tailX - (x + width / 2)) / (width / 2 || 1);
  const down = (tailY - (y + height / 2)) / (height / 2 || 1);
  if (Math.abs(across) > Math.abs(down)) return across > 0 ? 'right' : 'left';
  return down > 0 ? 'bottom' : 'top';
}

/** Bubble and tail as one outline, so that a border runs round both without a seam. */
export function calloutPath(c: Bubble, radius = 8): string {
  const { x, y, width, height } = c;
  const [right, bottom] = [x + width, y + height];
  const r = Math.max(0, Math.min(radius, width / 2, height / 2));
  const side = tailSide(c);
  const pair = (px: number, py: number) => `${fmt(px)} ${fmt(py)}`;

  /** The tail's two base points on a side that runs from `start` over `length`. */
  const base = (tail: number, start: number, length: number): [number, number] => {
    const half = Math.min(28, 0.4 * length) / 2;
    const middle = Math.max(start + r + half, Math.min(start + length - r - half, tail));
    return [middle - half, middle + half];
  };
  const tip = pair(c.tailX, c.tailY);
  const level = (edge: number, [from, to]: [number, number]) =>
    `L${pair(from, edge)} L${tip} L${pair(to, edge)}`;
  const upright = (edge: number, [from, to]: [number, number]) =>
    `L${pair(edge, from)} L${tip} L${pair(edge, to)}`;
  const across = base(c.tailX, x, width);
  const down = base(c.tailY, y, height);

  return [
    `M${pair(x + r, y)}`,
    side === 'top' && level(y, across),
    `L${pair(right - r, y)} Q${pair(right, y)} ${pair(right, y + r)}`,
    side === 'right' && upright(right, down),
    `L${pair(right, bottom - r)} Q${pair(right, bottom)} ${pair(right - r, bottom)}`,
    side === 'bottom' && level(bottom, [across[1], across[0]]),
    `L${pair(x + r, bottom)} Q${pair(x, bottom)} ${pair(x, bottom - r)}`,
    side === 'left' && upright(x, [down[1], down[0]]),
    `L${pair(x, y + r)} Q${pair(x, y)} ${pair(x + r, y)} Z`,
  ]
    .filter(Boolean)
    .join(' ');
}

const MOST_KEYS = 6;

/** "Ctrl+Shift+S" or words set apart by more than one blank; a single blank stays inside a key's name. */
export function parseKeys(text: string): string[] {
  return text
    .split(/\s*\+\s*|\s{2,}/)
    .map((label) => label.trim())
    .filter(Boolean)
    .slice(0, MOST_KEYS);
}

interface KeyRow {
  caps: { x: number; width: number; label: string }[];
  /** Centres of the plus signs between the caps. */
  plus: number[];
  width: number;
  height: number;
}

/** Widths come from character counts, so the row is the same wherever it is drawn. */
export function keysLayout({ x, size, keys }: Pick<KeysMark, 'x' | 'size' | 'keys'>): KeyRow {
  const font = 0.42 * size;
  const gap = 0.5 * size;
  const row: KeyRow = { caps: [], plus: [], width: 0, height: 1.08 * size };
  let end = x;
  for (const label of keys) {
    if (row.caps.length > 0) {
      row.plus.push(end + gap / 2);
      end += gap;
    }
    const width = Math.max(0.95 * size, label.length * font * 0.62 + 0.5 * size);
    row.caps.push({ x: end, width, label });
    end += width;
  }
  row.width = Math.max(size, end - x);
  return row;
}
