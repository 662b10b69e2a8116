import { num } from '../safeValues';

export function easeInOut(share: number): number {
  const x = num(share, 0, 1);
  return x < 0.5 ? 4 * x ** 3 : 1 - (2 - 2 * x) ** 3 / 2;
}

/** Starts and stops with zero speed and zero acceleration. */
export function easeSmooth(share: number): number {
  const x = num(share, 0, 1);
  return x ** 3 * (x * (6 * x - 15) + 10);
}
