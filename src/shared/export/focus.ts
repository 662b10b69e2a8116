import { frameBox, type ImageFrame } from '../annotations/imageLook';
import { usableOutline } from '../capture/markers';
import type { ImageRect, Size } from '../geometry';
import type { Step } from '../records';
import { centerOf, growRect, rectContains } from '../rects';
import type { Hotspot } from './document';

type Pictured = Pick<Step, 'crop' | 'click' | 'capture'>;

/** A focused view never shows less than half of the picture, nor less than this many times the control. */
const SMALLEST_VIEW = 0.5;
const ROOM = 2.2;

/** Side of the spot around a click without a control, as a share of the view's shorter side. */
const CLICK_SPOT = 0.08;

function viewOf({ crop }: Pick<Step, 'crop'>, image: Size): ImageRect {
  return crop ?? { x: 0, y: 0, ...image };
}

/** The part of a screenshot that a focused view shows around the click, or null when there is none. */
export function focusRect(step: Pictured, image: Size): ImageRect | null {
  const view = viewOf(step, image);
  const control = usableOutline(step.capture?.element?.bounds ?? null, image);
  const center = control ? centerOf(control) : step.click;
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

/** What to point at in a picture of `area`: the clicked control, else a spot around the click. */
export function hotspotFor(step: Pictured, image: Size, area: ImageRect): Hotspot | null {
  const control = usableOutline(step.capture?.element?.bounds ?? null, image);
  const view = viewOf(step, image);
  const side = CLICK_SPOT * Math.min(view.width, view.height);
  const target = control ?? (step.click && growRect({ ...step.click, width: 0, height: 0 }, side / 2));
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
