import { drawShape, hasText, newId, tooSmall } from '@shared/annotations/drawShape';
import { topmostAt } from '@shared/annotations/geometry';
import { simplifyPoints } from '@shared/annotations/polyline';
import type { EditorTool } from '@shared/annotations/tools';
import { annotate } from '../../store';
import { type DragState, type Gesture, hasLeft, type Pointer, REACH, type Stage } from './gesture';

const PLACED_BY_CLICK: readonly EditorTool[] = ['text', 'callout', 'badge', 'stamp', 'keys'];

export function draw(stage: Stage, press: Pointer): Gesture | null {
  const { tool, defaults, annotations, begin, preview, previewMarks, cancel, end, select, setEditingText } =
    annotate();
  const id = newId();
  const points = [press.at.x, press.at.y];
  let state: DragState = 'pressed';
  const fixed = { tool, defaults, start: press.at, image: stage.image, existing: annotations };
  const shapeAt = ({ at, shift }: Pointer) =>
    drawShape({ ...fixed, end: at, shift, points: [...points], dragged: state === 'dragging' }, id);

  const first = shapeAt(press);
  if (!first) return null;
  let mark = first;
  begin();
  preview([...annotations, mark]);
  return {
    move(pointer) {
      if (state === 'pressed' && !hasLeft(press, pointer, 3)) return;
      state = 'dragging';
      if (tool === 'pen') points.push(pointer.at.x, pointer.at.y);
      mark = shapeAt(pointer) ?? mark;
      previewMarks(mark);
    },
    release({ at }) {
      if (mark.kind === 'pen') mark = { ...mark, points: simplifyPoints(mark.points, 1.5 * stage.k) };
      if (state === 'dragging' ? tooSmall(mark) : !PLACED_BY_CLICK.includes(tool)) {
        cancel();
        if (state === 'dragging' || tool === 'pen') return;
        const clicked = topmostAt(annotate().annotations, at, REACH * stage.k);
        return select(clicked ? [clicked.id] : []);
      }
      previewMarks(mark);
      select([id]);
      // Placing a text and typing it are one step to undo.
      if (hasText(mark)) setEditingText(id);
      else end();
    },
  };
}
