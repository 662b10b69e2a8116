import type { Size } from '../../geometry';

export const TW_MM = 1440 / 25.4;

/** Word measures pictures at 96 pixels per inch. */
export const PX_MM = 96 / 25.4;

/** Millimetres as twips. */
export const tw = (mm: number) => Math.round(mm * TW_MM);

/** Points as half-points. */
export const half = (pt: number) => Math.round(pt * 2);

/** The largest size of the same shape within the bounds; never enlarges. */
export function fit(w: number, h: number, maxW: number, maxH: number): Size {
  const scale = Math.min(1, maxW / w, maxH / h);
  return { width: Math.max(1, Math.round(w * scale)), height: Math.max(1, Math.round(h * scale)) };
}
