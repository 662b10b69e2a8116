import { bounds, translate } from '@shared/annotations/geometry';
import { snap } from '@shared/annotations/snapping';
import { unionRects } from '@shared/rects';
import { copiesOf } from '../../actions/marks';
import { annotate, selectedMarks } from '../../store';
import { type DragState, type Gesture, hasLeft, type Pointer, REACH, type Stage, travel } from './gesture';

/** Moves the selection, or with Alt copies of it. */
export function move(stage: Stage, press: Pointer): Gesture {
  const { annotations, begin, preview, previewMarks, select, end } = annotate();
  const moving = press.alt ? copiesOf(selectedMarks(), 0) : selectedMarks();
  const box = unionRects(moving.map(bounds))!;
  const targets = [
    { x: 0, y: 0, ...stage.image },
    ...annotations.filter((mark) => !moving.includes(mark)).map(bounds),
  ];
  let state: DragState = 'pressed';
  begin();
  if (press.alt) {
    preview([...annotations, ...moving]);
    select(moving.map(({ id }) => id));
  }
  return {
    move(pointer) {
      if (state === 'pressed' && !hasLeft(press, pointer, 2)) return;
      state = 'dragging';
      const { dx, dy } = travel(press, pointer);
      const isLevel = Math.abs(dx) > Math.abs(dy);
      // Shift keeps to one axis, and snapping must not leave it.
      const across = pointer.shift && !isLevel ? 0 : 1;
      const down = pointer.shift && isLevel ? 0 : 1;
      const pull = snap(
        { ...box, x: box.x + dx * across, y: box.y + dy * down },
        pointer.ctrl ? [] : targets,
        REACH * stage.k,
      );
      stage.show({ guides: pull.guides.filter((guide) => ('x' in guide ? across : down)) });
      previewMarks(...moving.map((mark) => translate(mark, (dx + pull.dx) * across, (dy + pull.dy) * down)));
    },
    release: end,
  };
}
