import type { Annotation, AnnotationKind, ShapeStyle, TextStyle } from '@shared/annotations';
import type { DrawingDefaults } from '@shared/annotations/drawingDefaults';
import { hasText } from '@shared/annotations/drawShape';
import { annotate } from '../store';

type MarkOf<Kind extends AnnotationKind> = Extract<Annotation, { kind: Kind }>;
type Change = (mark: Annotation) => Annotation;

/** What a style section shows: the first selected mark, else the defaults. */
export interface Shown<Kind extends AnnotationKind = AnnotationKind> {
  mark: MarkOf<Kind> | undefined;
  defaults: DrawingDefaults;
}

/** Changes the selected marks, and makes the next new mark look the same. */
export function apply(change: Change, patch: Partial<DrawingDefaults>): void {
  annotate().updateSelected(change);
  annotate().setDefaults(patch);
}

/** A change that sets fields of one kind of mark and leaves the other kinds alone. */
export function ofKind<Kind extends AnnotationKind>(
  kind: Kind,
  fields: Partial<MarkOf<Kind>> | ((mark: MarkOf<Kind>) => Partial<MarkOf<Kind>>),
): Change {
  return (mark) =>
    mark.kind === kind
      ? { ...mark, ...(typeof fields === 'function' ? fields(mark as MarkOf<Kind>) : fields) }
      : mark;
}

/** For the fields that have the same name on a mark and in its kind's defaults. */
export function applyFields<Kind extends 'arrow' | 'badge' | 'stamp' | 'keys'>(
  kind: Kind,
  fields: Partial<MarkOf<Kind>> & Partial<DrawingDefaults[Kind]>,
): void {
  apply(ofKind<Kind>(kind, fields), { [kind]: { ...annotate().defaults[kind], ...fields } });
}

export function withStyle(mark: Annotation, patch: Partial<ShapeStyle>): Annotation {
  return 'style' in mark ? { ...mark, style: { ...mark.style, ...patch } } : mark;
}

export function applyStyle(patch: Partial<ShapeStyle>): void {
  apply((mark) => withStyle(mark, patch), { style: { ...annotate().defaults.style, ...patch } });
}

function withTextStyle(mark: Annotation, patch: Partial<TextStyle>): Annotation {
  return hasText(mark) ? { ...mark, textStyle: { ...mark.textStyle, ...patch } } : mark;
}

export function applyTextStyle(patch: Partial<TextStyle>): void {
  apply((mark) => withTextStyle(mark, patch), { textStyle: { ...annotate().defaults.textStyle, ...patch } });
}
