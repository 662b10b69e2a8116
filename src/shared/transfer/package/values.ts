import type { Point, Rect } from '../../geometry';
import { type JsonObject, objectOrNull } from '../../json';
import { LIMITS } from './limits';

/** Readers for the values of a package. Like those for stored JSON, none of them throws. */

export function isBounded(value: unknown): value is number {
  return typeof value === 'number' && Math.abs(value) <= LIMITS.coordinate;
}

export function boundedOr<T>(value: unknown, fallback: T): number | T {
  return isBounded(value) ? value : fallback;
}

export function clampedOr(value: unknown, fallback: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, boundedOr(value, fallback)));
}

const LAST_TIME = 8.64e15;

export function timeOr<T>(value: unknown, fallback: T): string | T {
  const time = typeof value === 'string' && value.length <= 64 ? Date.parse(value) : Number.NaN;
  return time > 0 && time < LAST_TIME ? new Date(time).toISOString() : fallback;
}

export function pointOrNull(value: unknown): Point | null {
  const { x, y }: JsonObject = objectOrNull(value) ?? {};
  return isBounded(x) && isBounded(y) ? { x, y } : null;
}

export function rectOrNull(value: unknown): Rect | null {
  const { width, height }: JsonObject = objectOrNull(value) ?? {};
  const corner = pointOrNull(value);
  if (!corner || !isBounded(width) || !isBounded(height) || width <= 0 || height <= 0) return null;
  return { ...corner, width, height };
}
