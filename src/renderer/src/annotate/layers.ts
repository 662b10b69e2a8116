import type { Annotation, ShapeStyle } from '@shared/annotations';
import { isWhole } from '@shared/annotations/parts';

function layerOf(mark: Annotation): number {
  if (mark.kind === 'blur') return mark.mode === 'solid' ? 1 : 0;
  return mark.kind === 'spotlight' ? 2 : 3;
}

/**
 * The marks in drawing order: blurs act on the screenshot itself, and would show it through a solid cover beneath them.
 * Spotlights dim it together with them, everything else stays bright and sharp on top.
 */
export function layered(list: readonly Annotation[]): Annotation[] {
  return list.filter(isWhole).sort((a, b) => layerOf(a) - layerOf(b));
}

/** The dash pattern of a line and the caps it needs. */
export function dash(style: ShapeStyle): { strokeDasharray?: string; strokeLinecap?: 'round' } {
  const width = style.strokeWidth;
  const line = style.line ?? (style.dashed ? 'dashed' : 'solid');
  if (line === 'dotted') return { strokeDasharray: `0.1 ${2 * width}`, strokeLinecap: 'round' };
  if (line === 'dashed') return { strokeDasharray: `${2.5 * width} ${1.8 * width}` };
  return {};
}
