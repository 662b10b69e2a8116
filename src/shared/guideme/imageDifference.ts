/** Screenshots that score below this count as alike. */
export const SAME_LOOK = 0.02;

/** Grey levels by which a pixel may differ without counting as changed. */
const NOISE = 24;

/** Compares the grey values of two pictures: 0 when they are the same, up to 1. */
export function imageDifference(a: Uint8Array, b: Uint8Array): number {
  if (a.length !== b.length || a.length === 0) return 1;
  let sum = 0;
  let changed = 0;
  for (const [index, grey] of a.entries()) {
    const difference = Math.abs(grey - b[index]!);
    sum += difference;
    if (difference > NOISE) changed++;
  }
  return Math.min(1, (changed / a.length) * 0.85 + (sum / a.length / 255) * 0.15);
}
