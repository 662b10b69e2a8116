// Places the clicks of the input hook on a recording's timeline and in its frame.
import type { Rect } from './geometry';
import type { RecordedClick } from './recording';

/** One click as the hook reports it: milliseconds since 1970, physical screen pixels. */
export interface HookClick {
  timestamp: number;
  x: number;
  y: number;
  button: 'left' | 'right';
  element: {
    label: string;
    name: string;
    controlType: string;
    bounds: Rect;
    isInPage?: boolean;
    processName: string;
  } | null;
  window: { handle: number; title: string; processName: string; bounds: Rect } | null;
  url: string | null;
}

export interface PauseSpan {
  from: number;
  /** Null while the pause lasts. */
  to: number | null;
}

/** Seconds into the video; null before its start and during a pause. */
export function videoTime(at: number, start: number, pauses: readonly PauseSpan[]): number | null {
  if (!Number.isFinite(at) || !Number.isFinite(start) || at < start) return null;
  let skipped = 0;
  for (const { from, to } of pauses) {
    if (to !== null && to <= at) skipped += to - from;
    else if (from <= at) return null;
  }
  return (at - start - skipped) / 1000;
}

const isEmpty = ({ width, height }: Rect) => width <= 0 || height <= 0;
const clamp01 = (n: number) => Math.min(1, Math.max(0, n));

function fractionIn(frame: Rect, x: number, y: number) {
  if (isEmpty(frame)) return null;
  const fx = (x - frame.x) / frame.width;
  const fy = (y - frame.y) / frame.height;
  return fx >= 0 && fx < 1 && fy >= 0 && fy < 1 ? { fx, fy } : null;
}

function boundsIn(frame: Rect, bounds: Rect | undefined) {
  if (!bounds || isEmpty(frame) || isEmpty(bounds)) return null;
  const across = (x: number) => clamp01((x - frame.x) / frame.width);
  const down = (y: number) => clamp01((y - frame.y) / frame.height);
  const [fx, fy] = [across(bounds.x), down(bounds.y)];
  const [fw, fh] = [across(bounds.x + bounds.width) - fx, down(bounds.y + bounds.height) - fy];
  return fw > 0 && fh > 0 ? { fx, fy, fw, fh } : null;
}

function text(value: unknown, max: number): string {
  return typeof value === 'string' ? value.replace(/\s+/g, ' ').trim().slice(0, max) : '';
}

/** Null for a click that is not on the video. */
export function toRecordedClick(click: HookClick, frame: Rect, t: number | null): RecordedClick | null {
  const point = fractionIn(frame, click.x, click.y);
  if (t === null || !point) return null;
  const { element } = click;
  const app = text(element?.processName, 100) || text(click.window?.processName, 100);
  const window = text(click.window?.title, 200);
  const url = text(click.url, 500);
  const name = text(element?.label, 200) || text(element?.name, 200);
  const controlType = text(element?.controlType, 60);
  return {
    t,
    ...point,
    button: click.button === 'right' ? 'right' : 'left',
    ...(app && { app }),
    ...(window && { window }),
    ...(url && { url }),
    ...((name || controlType) && {
      element: {
        name,
        controlType,
        bounds: boundsIn(frame, element?.bounds),
        isInPage: element?.isInPage,
      },
    }),
  };
}
