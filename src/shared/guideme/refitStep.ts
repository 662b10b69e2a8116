import { type Annotation, type BlurMark, isAnnotation, isBlur } from '../annotations';
import { bounds, translate } from '../annotations/geometry';
import { OUTLINE_PAD, usableOutline } from '../capture/markers';
import type { ImageRect, Point, Size } from '../geometry';
import type { RefitEdits } from '../library';
import type { Step } from '../records';
import { centerOf, growRect, squareAround, unionRects } from '../rects';
import { movedWords, shiftAround } from './movedWords';
import { type Readings, refitBlurs } from './refitBlurs';
import type { RefreshShot } from './refresh';
import { anchorShift } from './refreshFrame';

const MIN_CROP = 8;

type Edited = Pick<Step, 'annotations' | 'crop' | 'click' | 'capture'>;
type Shot = Pick<RefreshShot, 'width' | 'height' | 'click' | 'element'>;

interface Refit extends RefitEdits {
  /** Whether somebody has to see to the blurs that were drawn by hand. */
  unsure: boolean;
}

/** A step's edits on its new screenshot. Automatic blurs are left out: they are made anew. */
export function refitStep(step: Edited, shot: Shot, readings: Readings): Refit {
  const shift = shiftOf(step, shot, readings);
  const { capture } = step;
  const recorded = capture?.element?.bounds;
  const element = shot.element ?? (recorded && moved(recorded, shift));
  const marks = step.annotations.filter(isAnnotation);
  const drawn = marks.filter(isDrawnBlur);
  const { blurs, sure } = refitBlurs(drawn, readings, shift);
  return {
    annotations: [
      ...blurs,
      ...marks.filter((mark) => !isBlur(mark)).map((mark) => refitMark(mark, shot, shift)),
    ],
    crop: step.crop && fitCrop(moved(step.crop, shift), shot),
    click: shot.click ?? (step.click && moved(step.click, shift)),
    capture:
      capture?.element && element
        ? { ...capture, element: { ...capture.element, bounds: element } }
        : capture,
    unsure: !sure,
  };
}

/** The blurs that `refitStep` leaves out, moved like the rest. */
export function droppedBlurs(step: Edited, shot: Shot, readings: Readings): BlurMark[] {
  const shift = shiftOf(step, shot, readings);
  return step.annotations
    .filter(isAnnotation)
    .filter(isBlur)
    .filter((blur) => !isDrawnBlur(blur))
    .map((blur) => moved(blur, shift));
}

/** No scan finds again what these hide. */
export function isDrawnBlur(mark: Annotation): mark is BlurMark {
  return isBlur(mark) && (mark.reason === 'manual' || mark.reason === 'password');
}

/** The mark as a person places it. What an automatic blur hides there no scan finds again. */
export const placedByHand = (mark: Annotation): Annotation =>
  isBlur(mark) && mark.reason !== 'password' ? { ...mark, reason: 'manual' } : mark;

/** How far the action has moved, or else the words around it: the new screenshot may show another part of the screen. */
function shiftOf({ click, capture, annotations }: Edited, shot: Shot, { before, now }: Readings): Point {
  const element = capture?.element?.bounds ?? null;
  const shift = anchorShift({ click, element }, shot);
  if (shift) return shift;
  const marked = unionRects(annotations.filter(isAnnotation).map(bounds));
  const place = click ? squareAround(click, 0) : (element ?? marked);
  return (place && shiftAround(place, movedWords(before.lines, now.lines))) ?? { x: 0, y: 0 };
}

function moved<P extends Point>(place: P, by: Point): P {
  return { ...place, x: place.x + by.x, y: place.y + by.y };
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
