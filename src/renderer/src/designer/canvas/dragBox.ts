import type { CoverElement } from '@shared/export/template';

/** Every length in this file is in per cent of the page. */

const SNAP = 0.9;
const MIN_SIZE = 1;
const PAGE_TARGETS = [0, 50, 100];

/** Clockwise from the top left; a letter names an edge that the handle moves. */
export const HANDLES = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const;
export type Handle = (typeof HANDLES)[number] | 'move';

export type Box = Pick<CoverElement, 'x' | 'y' | 'w' | 'h'>;
type Placed = Box & Pick<CoverElement, 'kind'>;

export interface SnapLines {
  x: number[];
  y: number[];
}

export interface Pull {
  /** From the press, not from the last move. */
  dx: number;
  dy: number;
  altKey?: boolean;
  shiftKey?: boolean;
}

/** An element along one axis, with the lines that it snapped to. */
interface Span {
  start: number;
  size: number;
  lines: number[];
}

export const round = (value: number) => Math.round(value * 100) / 100;

/** The nearest target in reach; of two equally near, the earlier. */
function snap(value: number, targets: number[]): { value: number; line: number | null } {
  let line: number | null = null;
  for (const target of targets) {
    const distance = Math.abs(target - value);
    if (distance <= SNAP && (line === null || distance < Math.abs(line - value))) line = target;
  }
  return { value: line ?? value, line };
}

/** Where a drag takes an element that stood at `orig` when it was pressed. */
export function dragBox(
  orig: Placed,
  handle: Handle,
  pull: Pull,
  others: Placed[],
): { box: Box; lines: SnapLines } {
  const { dx, dy, altKey, shiftKey } = pull;
  const targets = (of: (other: Placed) => number[]) =>
    altKey ? [] : [...PAGE_TARGETS, ...others.flatMap(of)];
  const across = targets(({ x, w }) => stops(x, w));
  const down = targets((other) => stops(other.y, heightOf(other)));
  const sideways = Math.abs(dx) > Math.abs(dy);
  const edge = (first: string, last: string) =>
    handle.includes(first) ? 'start' : handle.includes(last) ? 'end' : null;

  let x: Span;
  let y: Span;
  if (handle === 'move') {
    x = moveSpan(orig.x + (shiftKey && !sideways ? 0 : dx), orig.w, across);
    y = moveSpan(orig.y + (shiftKey && sideways ? 0 : dy), heightOf(orig), down);
  } else {
    x = resizeSpan(orig.x, orig.w, edge('w', 'e'), dx, across);
    y =
      orig.kind === 'line'
        ? { start: orig.y, size: 0, lines: [] }
        : resizeSpan(orig.y, orig.h, edge('n', 's'), dy, down);
  }
  return {
    box: { x: round(x.start), y: round(y.start), w: round(x.size), h: round(y.size) },
    lines: { x: x.lines, y: y.lines },
  };
}

const heightOf = ({ kind, h }: Placed) => (kind === 'line' ? 0 : h);
const stops = (start: number, size: number) => [start, start + size / 2, start + size];

/** The first of start, middle and end that reaches a target wins, not the nearest. */
function moveSpan(start: number, size: number, targets: number[]): Span {
  for (const stop of stops(start, size)) {
    const { line } = snap(stop, targets);
    if (line !== null) return { start: start + line - stop, size, lines: [line] };
  }
  return { start, size, lines: [] };
}

function resizeSpan(
  start: number,
  size: number,
  edge: 'start' | 'end' | null,
  by: number,
  targets: number[],
): Span {
  if (!edge) return { start, size: Math.max(MIN_SIZE, size), lines: [] };
  const end = start + size;
  const { value, line } = snap((edge === 'start' ? start : end) + by, targets);
  const lines = line === null ? [] : [line];
  if (edge === 'end') return { start, size: Math.max(MIN_SIZE, value - start), lines };
  const moved = Math.min(value, end - MIN_SIZE);
  return { start: moved, size: end - moved, lines };
}
