import type { Annotation, ArrowMark, BadgeMark, CursorType, ShapeStyle, TextMark } from '../../annotations';
import type { Point, Rect } from '../../geometry';
import { type JsonObject, objectOrNull, objectsIn } from '../../json';
import { centerOf } from '../../rects';
import { colorOr, field, newFolgeId, numberOr, rounded } from './values';

const CURSORS = new Map<unknown, CursorType>([
  ['pointer', 'windows-pointer'],
  ['hand', 'windows-hand'],
  ['text', 'text'],
  ['macPointer', 'mac-pointer'],
  ['macHand', 'mac-hand'],
]);

const TEXT_TYPES: unknown[] = ['textbox', 'text', 'i-text'];

/** The drawings of a Folge step: objects of the Fabric canvas library, as a list or in a record. */
export function fromFabric(objects: unknown): Annotation[] {
  const given = field(objects);
  return objectsIn(objectOrNull(given)?.objects ?? given).flatMap((object) => {
    const mark = fromObject(object);
    return mark ? [mark] : [];
  });
}

function fromObject(object: JsonObject): Annotation | null {
  const { type, customType, customArg1 } = object;
  const id = newFolgeId();
  const box = boxOf(object);
  if (type === 'ellipse' && customArg1 === 'markClickObject') {
    return {
      kind: 'click-marker',
      id,
      ...roundedPoint(centerOf(box)),
      shape: 'circle',
      size: Math.round(Math.max(box.width, box.height)),
      fill: colorOr(object.fill, 'rgba(255, 196, 0, 0.35)'),
      stroke: colorOr(object.stroke, '#f59e0b'),
    };
  }
  if (type === 'ellipse' || type === 'circle') return { kind: 'ellipse', id, ...box, style: styleOf(object) };
  if (type === 'image' && customType === 'markCursor') {
    const cursor = CURSORS.get(customArg1) ?? 'windows-pointer';
    return { kind: 'cursor', id, ...roundedPoint(cornerOf(object)), cursor };
  }
  if (type === 'blurredRect') {
    const mode = object.customArg2 === 'pixel' ? 'pixelate' : 'blur';
    return { kind: 'blur', id, ...box, reason: 'manual', mode };
  }
  if (type === 'rect') {
    const radius = Math.round(numberOr(object.rx, 0));
    return { kind: 'rect', id, ...box, radius, style: styleOf(object) };
  }
  if (type === 'arrow' || type === 'line') return arrow(object, id);
  if (type === 'group' && customType === 'stepNumber' && Array.isArray(object.objects))
    return badge(object, id, box);
  if (TEXT_TYPES.includes(type) && typeof object.text === 'string' && object.text !== '')
    return text(object, object.text, id, box);
  return null;
}

const scaleOf = ({ scaleX, scaleY }: JsonObject): Point => ({
  x: numberOr(scaleX, 1),
  y: numberOr(scaleY, 1),
});

const cornerOf = ({ left, top }: JsonObject): Point => ({ x: numberOr(left, 0), y: numberOr(top, 0) });

const roundedPoint = ({ x, y }: Point): Point => ({ x: rounded(x), y: rounded(y) });

function exactBox(object: JsonObject): Rect {
  const scale = scaleOf(object);
  const width = numberOr(object.width, 0) * scale.x;
  const height = numberOr(object.height, 0) * scale.y;
  const { x, y } = cornerOf(object);
  return {
    x: object.originX === 'center' ? x - width / 2 : x,
    y: object.originY === 'center' ? y - height / 2 : y,
    width,
    height,
  };
}

function boxOf(object: JsonObject): Rect {
  const { width, height, ...corner } = exactBox(object);
  return { ...roundedPoint(corner), width: rounded(width), height: rounded(height) };
}

const lineWidth = (object: JsonObject, standard: number, least: number) =>
  Math.max(least, Math.round(numberOr(object.strokeWidth, standard)));

function styleOf(object: JsonObject): ShapeStyle {
  const fill = colorOr(object.fill, 'none');
  return {
    stroke: colorOr(object.stroke, '#ef4444'),
    fill: fill === 'rgba(0, 0, 0, 0)' ? 'none' : fill,
    strokeWidth: lineWidth(object, 4, 1),
    opacity: Math.min(1, Math.max(0, numberOr(object.opacity, 1))),
    dashed: Array.isArray(object.strokeDashArray) && object.strokeDashArray.length > 0,
    shadow: false,
  };
}

/** Fabric notes the ends of a line relative to its centre. */
function arrow(object: JsonObject, id: string): ArrowMark {
  const scale = scaleOf(object);
  const center = centerOf(exactBox(object));
  const end = (x: unknown, y: unknown) =>
    roundedPoint({ x: center.x + numberOr(x, 0) * scale.x, y: center.y + numberOr(y, 0) * scale.y });
  const ends = [end(object.x1, object.y1), end(object.x2, object.y2)] as const;
  const [from, to] = object.drawReverseArrow === true ? [ends[1], ends[0]] : ends;
  return {
    kind: 'arrow',
    id,
    x1: from.x,
    y1: from.y,
    x2: to.x,
    y2: to.y,
    heads: object.type === 'line' ? 'none' : 'end',
    variant: 'classic',
    style: {
      ...styleOf(object),
      stroke: colorOr(object.stroke, colorOr(object.fill, '#ef4444')),
      fill: 'none',
      strokeWidth: lineWidth(object, 6, 2),
    },
  };
}

function badge(group: JsonObject, id: string, box: Rect): BadgeMark {
  const parts = objectsIn(group.objects);
  const plate = parts.find(({ type }) => type === 'ellipse' || type === 'circle' || type === 'rect');
  const label = parts.find(({ type }) => TEXT_TYPES.includes(type));
  const value = Number.parseInt(String(label?.text), 10);
  return {
    kind: 'badge',
    id,
    ...roundedPoint(centerOf(box)),
    size: Math.round(Math.max(box.width, box.height)),
    value: Number.isNaN(value) ? 1 : value,
    shape: plate?.type === 'rect' ? 'square' : 'circle',
    color: colorOr(plate?.fill, '#1f66dd'),
    textColor: colorOr(label?.fill, '#ffffff'),
  };
}

function text(object: JsonObject, content: string, id: string, box: Rect): TextMark {
  const { fontWeight, textAlign } = object;
  return {
    kind: 'text',
    id,
    ...box,
    text: content,
    textStyle: {
      fontSize: Math.round(numberOr(object.fontSize, 24) * scaleOf(object).y),
      bold: fontWeight === 'bold' || numberOr(fontWeight, 0) >= 600,
      italic: object.fontStyle === 'italic',
      color: colorOr(object.fill, '#111827'),
      background: colorOr(object.backgroundColor, 'none'),
      outline: 'none',
      align: textAlign === 'center' || textAlign === 'right' ? textAlign : 'left',
    },
  };
}
