import type { Annotation, ShapeStyle, StampIcon } from '.';

export const COLORS = [
  '#ef4444',
  '#f97316',
  '#eab308',
  '#22c55e',
  '#06b6d4',
  '#3b82f6',
  '#8b5cf6',
  '#ec4899',
  '#111827',
  '#ffffff',
];

export const HIGHLIGHT_COLORS = ['#fde047', '#86efac', '#7dd3fc', '#f9a8d4', '#fdba74'];

export const STAMP_COLORS: Record<StampIcon, string> = {
  check: '#16a34a',
  cross: '#dc2626',
  warning: '#f59e0b',
  info: '#2563eb',
  question: '#7c3aed',
  star: '#eab308',
  heart: '#e11d48',
  pointer: '#0f172a',
};

export const STAMP_ICONS = Object.keys(STAMP_COLORS) as StampIcon[];

/** Stored fills are compared with this text, so its form must not change. */
export function tint(color: string, alpha = 0.18): string {
  const channels = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color)?.slice(1);
  return channels ? `rgba(${channels.map((digits) => Number.parseInt(digits, 16))},${alpha})` : color;
}

export const isTinted = ({ fill, stroke }: ShapeStyle) => fill !== 'none' && fill === tint(stroke);

/** A tinted fill follows the stroke. */
export function withStroke(style: ShapeStyle, stroke: string): ShapeStyle {
  return { ...style, stroke, fill: isTinted(style) ? tint(stroke) : style.fill };
}

/** The colour that the colour controls show and change. */
export function colorOf(a: Annotation): string | undefined {
  if ('style' in a) return a.style.stroke;
  if ('color' in a) return a.color;
  if (a.kind === 'text') return a.textStyle.color;
  if (a.kind === 'magnify') return a.border;
  return a.kind === 'click-marker' ? a.stroke : undefined;
}

export function withColor(a: Annotation, color: string): Annotation {
  if (a.kind === 'rect' || a.kind === 'ellipse') return { ...a, style: withStroke(a.style, color) };
  if ('style' in a) return { ...a, style: { ...a.style, stroke: color } };
  if ('color' in a) return { ...a, color };
  if (a.kind === 'text') return { ...a, textStyle: { ...a.textStyle, color } };
  if (a.kind === 'magnify') return { ...a, border: color };
  return a.kind === 'click-marker' ? { ...a, stroke: color } : a;
}
