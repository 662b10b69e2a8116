import type { ImagePoint, ImageRect } from '../geometry';
import type { SensitiveKind } from '../sensitive';

/** Lines, shapes and speech bubbles share this look. */
export interface ShapeStyle {
  stroke: string;
  /** "none" or a colour. */
  fill: string;
  strokeWidth: number;
  opacity: number;
  /** Older form of `line`; `line` decides where it is present. */
  dashed: boolean;
  line?: 'solid' | 'dashed' | 'dotted';
  shadow: boolean;
}

export interface TextStyle {
  fontSize: number;
  bold: boolean;
  italic: boolean;
  color: string;
  /** "none" or a colour. */
  background: string;
  /** "none" or a colour. */
  outline: string;
  align: 'left' | 'center' | 'right';
}

interface Mark<Kind extends string> {
  kind: Kind;
  id: string;
}

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface ClickMarker extends Mark<'click-marker'> {
  x: number;
  y: number;
  shape: 'circle' | 'rect' | 'outline';
  size: number;
  width?: number;
  height?: number;
  fill: string;
  stroke: string;
}

export type CursorType = 'windows-pointer' | 'windows-hand' | 'text' | 'mac-pointer' | 'mac-hand';

export interface CursorMark extends Mark<'cursor'> {
  x: number;
  y: number;
  cursor: CursorType;
}

export type BlurMode = 'blur' | 'pixelate' | 'solid';
export type BlurReason = 'manual' | 'password' | SensitiveKind;

export interface BlurMark extends Mark<'blur'>, Box {
  mode?: BlurMode;
  reason: BlurReason;
}

export interface RectMark extends Mark<'rect'>, Box {
  radius: number;
  style: ShapeStyle;
}

export interface EllipseMark extends Mark<'ellipse'>, Box {
  style: ShapeStyle;
}

export interface ArrowMark extends Mark<'arrow'> {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
  heads: 'none' | 'end' | 'both';
  variant: 'classic' | 'curved' | 'tapered';
  bend?: number;
  head?: 'triangle' | 'open' | 'dot';
  style: ShapeStyle;
}

export interface PenMark extends Mark<'pen'> {
  /** x0, y0, x1, y1, … */
  points: number[];
  style: ShapeStyle;
}

export interface TextMark extends Mark<'text'>, Box {
  text: string;
  textStyle: TextStyle;
}

export interface CalloutMark extends Mark<'callout'>, Box {
  tailX: number;
  tailY: number;
  text: string;
  textStyle: TextStyle;
  style: ShapeStyle;
}

export interface BadgeMark extends Mark<'badge'> {
  x: number;
  y: number;
  size: number;
  value: number;
  shape: 'circle' | 'square';
  color: string;
  textColor: string;
}

export interface HighlightMark extends Mark<'highlight'>, Box {
  color: string;
}

export interface SpotlightMark extends Mark<'spotlight'>, Box {
  radius: number;
  dim: number;
}

export interface MagnifyMark extends Mark<'magnify'>, Box {
  source: Box;
  border: string;
}

export type StampIcon = 'check' | 'cross' | 'warning' | 'info' | 'question' | 'star' | 'heart' | 'pointer';

export interface StampMark extends Mark<'stamp'> {
  x: number;
  y: number;
  size: number;
  icon: StampIcon;
  color: string;
  glyph?: string;
  plain?: boolean;
}

export interface KeysMark extends Mark<'keys'> {
  x: number;
  y: number;
  keys: string[];
  size: number;
  dark: boolean;
}

export interface PictureMark extends Mark<'image'>, Box {
  file: string;
}

export type Annotation =
  | ClickMarker
  | CursorMark
  | BlurMark
  | RectMark
  | EllipseMark
  | ArrowMark
  | PenMark
  | TextMark
  | CalloutMark
  | BadgeMark
  | HighlightMark
  | SpotlightMark
  | MagnifyMark
  | StampMark
  | KeysMark
  | PictureMark;

export type AnnotationKind = Annotation['kind'];

export type CropRect = ImageRect;
export type ClickPoint = ImagePoint;

/** What the image editor saves for one step, together. */
export interface ImageEdits {
  annotations: Annotation[];
  crop: CropRect | null;
}

export const ANNOTATION_KINDS: readonly AnnotationKind[] = [
  'click-marker',
  'cursor',
  'blur',
  'rect',
  'ellipse',
  'arrow',
  'pen',
  'text',
  'callout',
  'badge',
  'highlight',
  'spotlight',
  'magnify',
  'stamp',
  'keys',
  'image',
];

function kindOf(value: unknown): unknown {
  return typeof value === 'object' && value !== null ? (value as { kind?: unknown }).kind : undefined;
}

export function isAnnotation(value: unknown): value is Annotation {
  const kind = kindOf(value);
  return typeof kind === 'string' && (ANNOTATION_KINDS as readonly string[]).includes(kind);
}

export function isBlur(value: unknown): value is BlurMark {
  return kindOf(value) === 'blur';
}
