import { listOrEmpty, objectOrNull } from '../json';
import type { ArrowMark, BadgeMark, BlurMode, ShapeStyle, StampMark, TextStyle } from '.';
import { tint } from './colors';

export interface QuickStyle {
  name: string;
  style: ShapeStyle;
}

/** What the next mark of each tool looks like. */
export interface DrawingDefaults {
  style: ShapeStyle;
  radius: number;
  arrow: Required<Pick<ArrowMark, 'heads' | 'variant' | 'bend' | 'head'>>;
  textStyle: TextStyle;
  callout: { fill: string };
  badge: Pick<BadgeMark, 'size' | 'shape' | 'color' | 'textColor'>;
  /** An empty `glyph` means the built-in `icon`. */
  stamp: Required<Pick<StampMark, 'icon' | 'size' | 'glyph' | 'plain' | 'color'>>;
  keys: { text: string; size: number; dark: boolean };
  quickStyles: QuickStyle[];
  blurMode: BlurMode;
  highlight: string;
  spotlightDim: number;
  magnifyZoom: number;
}

export const DEFAULTS: DrawingDefaults = {
  style: { stroke: '#ef4444', fill: 'none', strokeWidth: 4, opacity: 1, dashed: false, shadow: true },
  radius: 6,
  arrow: { heads: 'end', variant: 'classic', bend: 0.25, head: 'triangle' },
  textStyle: {
    fontSize: 22,
    bold: true,
    italic: false,
    color: '#ef4444',
    background: 'none',
    outline: '#ffffff',
    align: 'left',
  },
  callout: { fill: '#ffffff' },
  badge: { size: 34, shape: 'circle', color: '#ef4444', textColor: '#ffffff' },
  stamp: { icon: 'check', size: 40, glyph: '', plain: false, color: '#2563eb' },
  keys: { text: 'Ctrl+C', size: 34, dark: false },
  quickStyles: [],
  blurMode: 'blur',
  highlight: '#fde047',
  spotlightDim: 0.55,
  magnifyZoom: 2,
};

const GROUPS = ['style', 'arrow', 'textStyle', 'callout', 'badge', 'stamp', 'keys'] as const;

/** Fields that an older version did not store keep their built-in values. */
export function normalizeDefaults(value: unknown): DrawingDefaults {
  const stored = objectOrNull(value) ?? {};
  const groups = GROUPS.map((group) => [group, { ...DEFAULTS[group], ...objectOrNull(stored[group]) }]);
  const quickStyles = listOrEmpty(stored.quickStyles).slice(0, 24);
  return { ...DEFAULTS, ...stored, ...Object.fromEntries(groups), quickStyles };
}

function quick(
  name: string,
  stroke: string,
  strokeWidth: number,
  rest: Partial<ShapeStyle> = {},
): QuickStyle {
  const plain = { fill: 'none', opacity: 1, line: 'solid', dashed: false, shadow: false } as const;
  return { name, style: { ...plain, stroke, strokeWidth, ...rest } };
}

export const QUICK_STYLES: readonly QuickStyle[] = [
  quick('Red outline', '#ef4444', 4, { shadow: true }),
  quick('Red tint', '#ef4444', 3, { fill: tint('#ef4444') }),
  quick('Blue tint', '#3b82f6', 3, { fill: tint('#3b82f6') }),
  quick('Yellow marker', '#eab308', 3, { fill: tint('#eab308', 0.2) }),
  quick('Green go', '#16a34a', 5, { shadow: true }),
  quick('Bold black', '#111827', 6),
  quick('Dashed gray', '#64748b', 3, { line: 'dashed', dashed: true }),
  quick('Dotted purple', '#8b5cf6', 4, { line: 'dotted' }),
];
