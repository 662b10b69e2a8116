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
      let { dx, dy } = travel(press, pointer);
      if (pointer.shift) [dx, dy] = Math.abs(dx) > Math.abs(dy) ? [dx, 0] : [0, dy];
      const pull = snap(
        { ...box, x: box.x + dx, y: box.y + dy },
        pointer.ctrl ? [] : targets,
        REACH * stage.k,
      );
      stage.show({ guides: pull.guides });
      previewMarks(...moving.map((mark) => translate(mark, dx + pull.dx, dy + pull.dy)));
    },
    release: end,
  };
}
