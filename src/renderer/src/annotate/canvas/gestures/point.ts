import type { Annotation } from '@shared/annotations';
import { annotate } from '../../store';
import { type Gesture, type Pointer, travel } from './gesture';

export type PointHandle = 'p1' | 'p2' | 'tail' | 'source' | 'source-se';

/** Drags an end of an arrow, a callout's tail or a magnifier's source. */
export function point(press: Pointer, mark: Annotation, handle: PointHandle): Gesture {
  function dragged(pointer: Pointer): Annotation {
    const { x, y } = pointer.at;
    if (mark.kind === 'arrow') return handle === 'p1' ? { ...mark, x1: x, y1: y } : { ...mark, x2: x, y2: y };
    if (mark.kind === 'callout') return { ...mark, tailX: x, tailY: y };
    if (mark.kind !== 'magnify') return mark;
    const { source } = mark;
    const { dx, dy } = travel(press, pointer);
    const change =
      handle === 'source'
        ? { x: source.x + dx, y: source.y + dy }
        : { width: Math.max(8, x - source.x), height: Math.max(8, y - source.y) };
    return { ...mark, source: { ...source, ...change } };
  }

  const { begin, previewMarks, end } = annotate();
  begin();
  return { move: (pointer) => previewMarks(dragged(pointer)), release: end };
}
