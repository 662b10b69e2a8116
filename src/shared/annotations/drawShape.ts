import type { ImagePoint, ImageRect, Size } from '../geometry';
import { centerOf, heldInside, intersect, rectFromPoints, roundRect, sameRect } from '../rects';
import type { Annotation, ArrowMark, BlurMark, BlurMode, CalloutMark, CropRect, TextMark } from '.';
import { nextBadgeValue } from './badges';
import { STAMP_COLORS } from './colors';
import type { DrawingDefaults } from './drawingDefaults';
import { parseKeys } from './shapes';
import { snapAngle } from './snapping';
import type { EditorTool } from './tools';

export interface DrawInput {
  tool: EditorTool;
  start: ImagePoint;
  end: ImagePoint;
  shift: boolean;
  defaults: DrawingDefaults;
  image: Size;
  /** The other marks of the screenshot. */
  existing: readonly Annotation[];
  /** The pen's way so far. */
  points?: number[];
  /** Whether the pointer has left the click threshold. */
  dragged: boolean;
}

export const newId = (): string => crypto.randomUUID();

export const hasText = (a: Annotation): a is TextMark | CalloutMark =>
  a.kind === 'text' || a.kind === 'callout';

export function manualBlur(box: ImageRect, mode: BlurMode, id = newId()): BlurMark {
  return { kind: 'blur', id, ...box, reason: 'manual', mode };
}

function square(start: ImagePoint, end: ImagePoint): ImagePoint {
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const side = Math.max(Math.abs(dx), Math.abs(dy));
  return { x: start.x + (dx < 0 ? -side : side), y: start.y + (dy < 0 ? -side : side) };
}

/** The mark that a tool makes of a press and a drag; null for tools that draw nothing. */
export function drawShape(input: DrawInput, id = newId()): Annotation | null {
  const { tool, start, end, shift, defaults: d, dragged } = input;
  const { style, textStyle } = d;
  const squared = shift && (tool === 'rect' || tool === 'ellipse' || tool === 'spotlight');
  const box = rectFromPoints(start, squared ? square(start, end) : end);
  const { x, y } = start;
  switch (tool) {
    case 'rect':
      return { kind: 'rect', id, ...box, radius: d.radius, style };
    case 'ellipse':
      return { kind: 'ellipse', id, ...box, style };
    case 'arrow':
    case 'line':
      return drawArrow(input, id);
    case 'pen':
      return {
        kind: 'pen',
        id,
        points: input.points ?? [x, y, end.x, end.y],
        style: { ...style, fill: 'none' },
      };
    case 'highlight':
      return { kind: 'highlight', id, ...box, color: d.highlight };
    case 'spotlight':
      return { kind: 'spotlight', id, ...box, radius: 12, dim: d.spotlightDim };
    case 'blur':
      return manualBlur(box, d.blurMode, id);
    case 'magnify':
      return {
        kind: 'magnify',
        id,
        ...lensFor(box, d.magnifyZoom, input.image),
        source: box,
        border: style.stroke,
      };
    case 'text': {
      const width = dragged ? Math.max(60, box.width) : 260;
      return { kind: 'text', id, ...box, width, height: textStyle.fontSize * 1.6, text: '', textStyle };
    }
    case 'callout':
      return drawCallout(input, id);
    case 'badge':
      return { kind: 'badge', id, x, y, ...d.badge, value: nextBadgeValue(input.existing) };
    case 'stamp': {
      const { icon, size, glyph, plain, color } = d.stamp;
      const look = glyph ? { color, glyph, ...(plain && { plain }) } : { color: STAMP_COLORS[icon] };
      return { kind: 'stamp', id, x, y, size, icon, ...look };
    }
    case 'keys': {
      const { text, size, dark } = d.keys;
      const keys = parseKeys(text);
      return {
        kind: 'keys',
        id,
        x,
        y: y - size / 2,
        keys: keys.length > 0 ? keys : ['Ctrl', 'C'],
        size,
        dark,
      };
    }
    default:
      return null;
  }
}

function drawArrow({ tool, start, end, shift, defaults }: DrawInput, id: string): ArrowMark {
  const tip = shift ? snapAngle(start, end) : end;
  const style = { ...defaults.style, fill: 'none' };
  const line = { kind: 'arrow', id, x1: start.x, y1: start.y, x2: tip.x, y2: tip.y, style } as const;
  if (tool === 'line') return { ...line, heads: 'none', variant: 'classic' };
  const { heads, variant, bend, head } = defaults.arrow;
  return {
    ...line,
    heads: heads === 'none' ? 'end' : heads,
    variant,
    ...(variant === 'curved' && { bend }),
    ...(head !== 'triangle' && { head }),
  };
}

function drawCallout({ start, end, dragged, defaults }: DrawInput, id: string): CalloutMark {
  const { textStyle, style, callout } = defaults;
  const [width, height] = [240, textStyle.fontSize * 2.2];
  const corner = dragged
    ? { x: end.x - width / 2, y: end.y - height / 2 }
    : { x: start.x + 60, y: start.y - 70 - height };
  const color = textStyle.color === '#ffffff' ? '#111827' : textStyle.color;
  return {
    kind: 'callout',
    id,
    ...corner,
    width,
    height,
    tailX: start.x,
    tailY: start.y,
    text: '',
    textStyle: { ...textStyle, outline: 'none', color },
    style: { ...style, fill: callout.fill },
  };
}

const LENS_GAP = 24;

/** To the right of its source, or to the left where there is no room. */
function lensFor(source: ImageRect, zoom: number, image: Size): ImageRect {
  const width = Math.max(40, source.width * zoom);
  const height = Math.max(40, source.height * zoom);
  const right = source.x + source.width + LENS_GAP;
  const x = right + width > image.width ? Math.max(0, source.x - width - LENS_GAP) : right;
  return { ...heldInside({ x, y: centerOf(source).y - height / 2, width, height }, image), x };
}

/** Whether a dragged shape was only a slip of the hand. */
export function tooSmall(a: Annotation): boolean {
  switch (a.kind) {
    case 'arrow':
      return Math.hypot(a.x2 - a.x1, a.y2 - a.y1) < 6;
    case 'pen':
      return a.points.length < 4;
    case 'rect':
    case 'ellipse':
    case 'highlight':
    case 'spotlight':
    case 'blur':
      return a.width < 4 || a.height < 4;
    case 'magnify':
      return a.source.width < 4 || a.source.height < 4;
    case 'keys':
      return a.keys.length === 0;
    default:
      return false;
  }
}

export const MIN_CROP = 8;

/** The crop to store: null when too little of the image is left, or all of it. */
export function clampCrop(rect: ImageRect, image: Size): CropRect | null {
  const whole = { x: 0, y: 0, ...image };
  const inside = intersect(rect, whole);
  if (!inside || inside.width < MIN_CROP || inside.height < MIN_CROP) return null;
  // Rounding can push an edge past the image.
  const crop = intersect(roundRect(inside), whole);
  return sameRect(crop, whole) ? null : crop;
}
