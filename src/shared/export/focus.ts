import { type Annotation, type ClickMarker, isAnnotation } from '../annotations';
import { bounds } from '../annotations/geometry';
import { frameBox, type ImageFrame } from '../annotations/imageLook';
import { isWhole } from '../annotations/parts';
import { OUTLINE_PAD, usableOutline } from '../capture/markers';
import type { ImageRect, Point, Size } from '../geometry';
import type { Step } from '../records';
import { centerOf, growRect, rectContains, squareAround } from '../rects';
import type { Hotspot } from './document';

type Pictured = Pick<Step, 'crop' | 'click' | 'capture' | 'annotations'>;

/** A focused view never shows less than half of the picture, nor less than this many times the control. */
const SMALLEST_VIEW = 0.5;
const ROOM = 2.2;

const isClickMarker = (mark: Annotation): mark is ClickMarker =>
  mark.kind === 'click-marker' && isWhole(mark);

/** Side of the spot around a click without a control, as a share of the view's shorter side. */
const CLICK_SPOT = 0.08;

function viewOf({ crop }: Pick<Step, 'crop'>, image: Size): ImageRect {
  return crop ?? { x: 0, y: 0, ...image };
}

/** What the click marker shows, as it may have been moved, or else what was clicked. */
function clickTarget(
  { annotations, click, capture }: Pictured,
  image: Size,
): { control: ImageRect | null; point: Point | null } {
  // A replaced picture clears the click, but Guide Me still needs the control's details.
  const clicked = click && usableOutline(capture?.element?.bounds ?? null, image);
  const marker = annotations.filter(isAnnotation).find(isClickMarker);
  if (!marker) return { control: clicked, point: click };
  const box = bounds(marker);
  const point = centerOf(box);
  if (marker.shape === 'outline')
    return { control: usableOutline(growRect(box, -OUTLINE_PAD), image), point };
  // The recorded click may lie beside its control, as on a label.
  const unmoved = click !== null && rectContains(squareAround(click, 2), point);
  const marksControl = unmoved || (clicked !== null && rectContains(clicked, point));
  return { control: marksControl ? clicked : null, point };
}

/** The part of a screenshot that a focused view shows around the click, or null when there is none. */
export function focusRect(step: Pictured, image: Size): ImageRect | null {
  const view = viewOf(step, image);
  const { control, point } = clickTarget(step, image);
  const center = control ? centerOf(control) : point;
  if (!center || !rectContains(view, center)) return null;

  const scale = Math.min(
    1,
    Math.max(
      SMALLEST_VIEW,
      (ROOM * (control?.width ?? 0)) / view.width,
      (ROOM * (control?.height ?? 0)) / view.height,
    ),
  );
  const [width, height] = [Math.round(view.width * scale), Math.round(view.height * scale)];
  const place = (middle: number, size: number, start: number, room: number) =>
    Math.round(Math.min(Math.max(middle - size / 2, start), start + room - size));
  return {
    x: place(center.x, width, view.x, view.width),
    y: place(center.y, height, view.y, view.height),
    width,
    height,
  };
}

export interface PictureView {
  /** Shows the surroundings of the click instead of the crop. */
  zoom?: boolean;
  /** False leaves the frame out. */
  frame?: boolean;
}

/** What a step's exported picture shows, in pixels of the screenshot; a frame reaches beyond it. */
export function pictureArea(
  step: Pictured & { settings: { frame: ImageFrame } },
  image: Size,
  { zoom = false, frame = true }: PictureView,
): ImageRect {
  const view = (zoom && focusRect(step, image)) || viewOf(step, image);
  return frameBox(view, frame ? step.settings.frame : null).outer;
}

/** What to point at in a picture of `area`: the control to click, else a spot around the place. */
export function hotspotFor(step: Pictured, image: Size, area: ImageRect): Hotspot | null {
  const { control, point } = clickTarget(step, image);
  const view = viewOf(step, image);
  const side = CLICK_SPOT * Math.min(view.width, view.height);
  const target = control ?? (point && squareAround(point, side));
  if (!target || !rectContains(area, centerOf(target))) return null;

  const [left, top] = [Math.max(target.x, area.x), Math.max(target.y, area.y)];
  const right = Math.min(target.x + target.width, area.x + area.width);
  const bottom = Math.min(target.y + target.height, area.y + area.height);
  return {
    x: (left - area.x) / area.width,
    y: (top - area.y) / area.height,
    width: (right - left) / area.width,
    height: (bottom - top) / area.height,
  };
}
