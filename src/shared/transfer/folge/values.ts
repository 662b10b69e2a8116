import { parseJson } from '../../json';

/** Folge keeps structured fields as JSON text in its library and as plain records in its files. */
export function field(value: unknown): unknown {
  return typeof value === 'string' ? parseJson(value) : value;
}

export const isSet = (flag: unknown): boolean => flag === true || flag === 1;

export function numberOr<T>(value: unknown, fallback: T): number | T {
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback;
}

/** To two decimals. */
export const rounded = (value: number): number => Math.round(value * 100) / 100;

/** Times are texts or milliseconds. */
export function isoTime(value: unknown): string {
  const time = new Date(typeof value === 'string' || typeof value === 'number' ? value : Number.NaN);
  return Number.isNaN(time.getTime()) ? new Date().toISOString() : time.toISOString();
}

const HEX = /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i;
const RGB = /^rgba?\(\s*\d+\s*,\s*\d+\s*,\s*\d+\s*(?:,\s*[\d.]+\s*)?\)$/i;

export function colorOr(value: unknown, fallback: string): string {
  const color = typeof value === 'string' ? value.trim() : '';
  return HEX.test(color) || RGB.test(color) ? color : fallback;
}

let made = 0;

export function newFolgeId(): string {
  made += 1;
  return `folge-${Date.now().toString(36)}-${made.toString(36)}`;
}
