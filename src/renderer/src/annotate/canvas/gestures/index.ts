import { topmostAt } from '@shared/annotations/geometry';
import { HANDLES } from '@shared/annotations/handles';
import { picksWords } from '@shared/annotations/tools';
import { startTyping } from '../../actions/marks';
import { annotate, selectedMarks } from '../../store';
import { crop } from './crop';
import { draw } from './draw';
import { pickColor } from './eyedropper';
import { type Gesture, type Pointer, REACH, type Stage } from './gesture';
import { marquee } from './marquee';
import { move } from './move';
import { type PointHandle, point } from './point';
import { resize } from './resize';
import { words } from './words';

/** The gesture that a press begins, if any. `handle` names the overlay's handle under the pointer. */
export function startGesture(stage: Stage, press: Pointer, handle: string | undefined): Gesture | null {
  const { tool, annotations, crop: applied } = annotate();
  if (tool === 'crop') {
    const onFrame = handle === 'crop' && (stage.pendingCrop ?? applied);
    return crop(
      stage,
      press,
      HANDLES.find((each) => handle === `crop-${each}`) ?? (onFrame ? 'move' : 'new'),
    );
  }

  const [mark] = selectedMarks();
  if (handle && mark) {
    const direction = HANDLES.find((each) => each === handle);
    return direction ? resize(mark, direction) : point(press, mark, handle as PointHandle);
  }

  if (picksWords(tool)) return words(stage, press);
  if (tool === 'select') return selectAt(stage, press);
  if (tool === 'eyedropper') {
    void pickColor(stage, press);
    return null;
  }
  const below =
    tool === 'text' || tool === 'callout' ? topmostAt(annotations, press.at, 4 * stage.k) : undefined;
  if (below?.kind !== tool) return draw(stage, press);
  startTyping(below.id);
  return null;
}

function selectAt(stage: Stage, press: Pointer): Gesture | null {
  const { annotations, selected, select } = annotate();
  const mark = topmostAt(annotations, press.at, REACH * stage.k);
  if (!mark) return marquee(stage, press);
  const toggles = press.shift || press.ctrl;
  if (!selected.includes(mark.id)) select(toggles ? [...selected, mark.id] : [mark.id]);
  else if (toggles) {
    select(selected.filter((id) => id !== mark.id));
    return null;
  }
  return move(stage, press);
}
