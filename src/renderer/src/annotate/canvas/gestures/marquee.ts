import { bounds } from '@shared/annotations/geometry';
import { covers, rectFromPoints } from '@shared/rects';
import { annotate } from '../../store';
import type { Gesture, Pointer, Stage } from './gesture';

/** Selects the marks that lie wholly inside the dragged rectangle. */
export function marquee(stage: Stage, press: Pointer): Gesture {
  const { selected, select } = annotate();
  const kept = press.shift || press.ctrl ? selected : [];
  select(kept);
  return {
    move({ at }) {
      const area = rectFromPoints(press.at, at);
      const inside = annotate().annotations.filter((mark) => covers(area, bounds(mark)));
      stage.show({ marquee: area });
      select([...new Set([...kept, ...inside.map(({ id }) => id)])]);
    },
    release() {},
  };
}
