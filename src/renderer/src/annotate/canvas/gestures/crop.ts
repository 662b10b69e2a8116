import { MIN_CROP } from '@shared/annotations/drawShape';
import { type Handle, resizeRect } from '@shared/annotations/handles';
import { heldInside, rectFromPoints } from '@shared/rects';
import { annotate } from '../../store';
import { type Gesture, type Pointer, type Stage, travel } from './gesture';

/** Draws a new crop frame, moves it or drags one of its handles. Nothing is stored before it is applied. */
export function crop(stage: Stage, press: Pointer, mode: 'new' | 'move' | Handle): Gesture {
  const start = stage.pendingCrop ?? annotate().crop ?? { x: 0, y: 0, ...stage.image };

  function frameAt(pointer: Pointer) {
    if (mode === 'new') return rectFromPoints(press.at, pointer.at);
    if (mode !== 'move') return resizeRect(start, mode, pointer.at, pointer.shift, MIN_CROP);
    const { dx, dy } = travel(press, pointer);
    return heldInside({ ...start, x: start.x + dx, y: start.y + dy }, stage.image);
  }

  const { begin, end } = annotate();
  // Keeps keys from leaving the tool, which would apply every further move.
  begin();
  if (mode === 'new') stage.setPendingCrop(frameAt(press));
  return {
    move: (pointer) => stage.setPendingCrop(frameAt(pointer)),
    release(pointer) {
      const { width, height } = frameAt(pointer);
      if (mode === 'new' && Math.min(width, height) < MIN_CROP) stage.setPendingCrop(null);
      end();
    },
  };
}
