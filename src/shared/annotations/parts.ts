import type { Annotation, AnnotationKind } from '.';

type Check = (value: unknown) => boolean;

const number: Check = Number.isFinite;
const text: Check = (value) => typeof value === 'string';
const listOf =
  (item: Check): Check =>
  (value) =>
    Array.isArray(value) && value.every(item);
const record =
  (fields: Record<string, Check>): Check =>
  (value) =>
    typeof value === 'object' &&
    value !== null &&
    Object.entries(fields).every(([name, check]) => check((value as Record<string, unknown>)[name]));

const point = { x: number, y: number };
const box = { ...point, width: number, height: number };
const style = record({ strokeWidth: number });
const textStyle = record({ fontSize: number });

/** What each kind cannot be drawn or measured without. */
const PARTS: Record<AnnotationKind, Check> = {
  'click-marker': record({ ...point, size: number }),
  cursor: record(point),
  blur: record(box),
  rect: record({ ...box, style }),
  ellipse: record({ ...box, style }),
  arrow: record({ x1: number, y1: number, x2: number, y2: number, style }),
  pen: record({ points: listOf(number), style }),
  text: record({ ...box, text, textStyle }),
  callout: record({ ...box, tailX: number, tailY: number, text, textStyle, style }),
  badge: record({ ...point, size: number, value: number }),
  highlight: record(box),
  spotlight: record({ ...box, dim: number }),
  magnify: record({ ...box, source: record(box) }),
  stamp: record({ ...point, size: number }),
  keys: record({ ...point, size: number, keys: listOf(text) }),
  image: record({ ...box, file: text }),
};

/** Marks from guide files are only known by their kind; one that lacks parts counts as empty. */
export function isWhole(a: Annotation): boolean {
  return PARTS[a.kind](a);
}
