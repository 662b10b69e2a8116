import { type Annotation, type BlurMark, isAnnotation, isBlur } from '../annotations';
import { newId } from '../annotations/drawShape';
import { bounds, translate } from '../annotations/geometry';
import { OUTLINE_PAD, usableOutline } from '../capture/markers';
import type { ImageRect, Point, Size } from '../geometry';
import type { RefitEdits } from '../library';
import type { Step } from '../records';
import { centerOf, covers, growRect, rectsIntersect } from '../rects';
import type { RefreshShot } from './refresh';
import { anchorShift } from './refreshFrame';

const MIN_CROP = 8;

type Edited = Pick<Step, 'annotations' | 'crop' | 'click' | 'capture'>;
type Shot = Pick<RefreshShot, 'width' | 'height' | 'click' | 'element' | 'oldCorner'>;

/** A step's edits on its new screenshot. Automatic blurs are left out: a new scan redoes them. */
export function refitStep(step: Edited, shot: Shot): RefitEdits {
  const shift = shiftOf(step, shot);
  const { capture } = step;
  return {
    annotations: refitMarks(
      step.annotations.filter((mark) => isAnnotation(mark) && !isAutomaticBlur(mark)),
      shot,
      shift,
    ),
    crop: step.crop && fitCrop(moved(step.crop, shift), shot),
    click: shot.click ?? (step.click && moved(step.click, shift)),
    capture:
      capture?.element && shot.element
        ? { ...capture, element: { ...capture.element, bounds: shot.element } }
        : capture,
  };
}

/** The blurs that `refitStep` leaves out, moved like the rest. */
export function droppedBlurs(step: Edited, shot: Shot): BlurMark[] {
  const automatic = step.annotations.filter(isAnnotation).filter(isAutomaticBlur);
  return refitMarks(automatic, shot, shiftOf(step, shot)).filter(isBlur);
}

function isAutomaticBlur(mark: Annotation): mark is BlurMark {
  return mark.kind === 'blur' && mark.reason !== 'manual' && mark.reason !== 'password';
}

function shiftOf({ click, capture }: Edited, shot: Shot): Point {
  return anchorShift({ click, element: capture?.element?.bounds ?? null }, shot) ?? { x: 0, y: 0 };
}

function moved<P extends Point>(place: P, by: Point): P {
  return { ...place, x: place.x + by.x, y: place.y + by.y };
}

/** The control may have moved without what a blur hides: that blur also stays where it was, below the other marks. */
function refitMarks(marks: Annotation[], shot: Shot, shift: Point): Annotation[] {
  const refitted = marks.map((mark) => refitMark(mark, shot, shift));
  const blurs = marks.filter(isBlur);
  const picture = { x: 0, y: 0, width: shot.width, height: shot.height };
  for (const blur of [...blurs, ...blurs.map((each) => moved(each, shot.oldCorner))]) {
    const isHidden = refitted.some((mark) => isBlur(mark) && covers(mark, blur));
    if (!isHidden && rectsIntersect(blur, picture)) refitted.unshift({ ...blur, id: newId() });
  }
  return refitted;
}

function refitMark(mark: Annotation, shot: Shot, shift: Point): Annotation {
  if (mark.kind === 'click-marker' && mark.shape === 'outline') {
    const control = usableOutline(shot.element, shot);
    if (control) return { ...mark, ...growRect(control, OUTLINE_PAD) };
  }
  if (mark.kind === 'click-marker' && shot.click) {
    // An outline's place is its corner.
    const { x, y } = centerOf(bounds(mark));
    return translate(mark, shot.click.x - x, shot.click.y - y);
  }
  if (mark.kind === 'cursor' && shot.click) return { ...mark, x: shot.click.x, y: shot.click.y };
  const next = translate(mark, shift.x, shift.y);
  return next.kind === 'magnify' && next.source ? { ...next, source: moved(next.source, shift) } : next;
}

function fitCrop(crop: ImageRect, image: Size): ImageRect | null {
  const x = Math.max(0, Math.min(crop.x, image.width - 1));
  const y = Math.max(0, Math.min(crop.y, image.height - 1));
  const width = Math.min(crop.width, image.width - x);
  const height = Math.min(crop.height, image.height - y);
  return width < MIN_CROP || height < MIN_CROP ? null : { x, y, width, height };
}
