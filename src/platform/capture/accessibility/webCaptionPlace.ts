// Tells by their places which texts of a web page can be the caption of a control.
import type { PhysicalRect } from '../../types';
import { union } from '../rects';
import type { Ref } from './bus';

export const CAPTION_GAP = 16;
/** A line between a label and its field may explain it. */
const LABEL_GAP = 32;
/** Above an editor there may be a heading or a paragraph, which keep a larger distance than labels. */
const HEADING_GAP = 24;
export const LOWEST_EDITOR = 50;
/** Of the lines of a caption and its field. */
const OVERLAP = 5;
const WIDEST_PICTURE = 60;
export const LINE_GAP = 10;
const FAR = 100;
/** Of a field in its frame. */
const WIDEST_INDENT = 24;
/** Between fields that belong together. */
const FIELD_GAP = 24;
/** Between the middles of a box and of the lines beside it. */
const MOST_ASKEW = 2;
/** Between a box and its text. */
const WIDEST_SPACE = 23;

/**
 * After a box to tick, else before the control in the same line or above it. "label" is for what the page means as a
 * label.
 */
export type Side = 'label' | 'before' | 'after';

export interface Text {
  child: Ref;
  place: PhysicalRect;
}

/** The field that needs a caption, with the tools of a text editor. */
export interface Target {
  ref: Ref;
  place: PhysicalRect;
  side: Side;
  /** What stands beside the texts asked about: the field, or a part of the page around it. */
  part: Ref;
}

/** Those that stand where a caption can: first the ones in the field's line, in the page's order. */
export function candidatesAmong(shown: readonly Text[], field: PhysicalRect, side: Side): Text[] {
  const distance = (text: PhysicalRect) => distanceTo(field, text, side);
  // What comes right before a field may stand at the other end of its line.
  const beyond = shown.findIndex(({ place }) => !isBeside(field, place));
  const line = beyond < 0 ? shown : shown.slice(0, beyond);
  const rank = (one: Text) => (line.includes(one) ? line.indexOf(one) : line.length + distance(one.place)!);
  return shown
    .filter(({ place }) => distance(place) !== null)
    .sort((one, other) => rank(one) - rank(other) || one.place.y - other.place.y);
}

/** A small box can stand beside the middle of two lines: its title and what explains that. */
export function asHighAsLines(field: PhysicalRect, [lower, upper]: readonly Text[]): PhysicalRect {
  if (!lower || upper?.place.x !== lower.place.x) return field;
  const lines = union(lower.place, upper.place);
  const offset = lines.y + lines.height / 2 - field.y - field.height / 2;
  const areBeside = lines.x + lines.width <= field.x && Math.abs(offset) <= MOST_ASKEW;
  const gap = lower.place.y - upper.place.y - upper.place.height;
  return areBeside && Math.abs(gap) <= LINE_GAP ? { ...field, y: lines.y, height: lines.height } : field;
}

/** Null for what does not stand on this side of the field. */
export const distanceTo = (field: PhysicalRect, text: PhysicalRect, side: Side) =>
  side === 'after' ? distanceAfter(field, text) : distanceBefore(field, text, reachOf(field, side));

export function isBeside(field: PhysicalRect, text: PhysicalRect): boolean {
  const middle = text.y + text.height / 2;
  return middle >= field.y - 4 && middle <= field.y + field.height + 4;
}

/** How far above the field its caption may stand. */
function reachOf({ height }: PhysicalRect, side: Side): number {
  if (side === 'label') return LABEL_GAP;
  return height >= LOWEST_EDITOR ? HEADING_GAP : CAPTION_GAP;
}

/** One in the same line wins over one above. */
export function distanceBefore(field: PhysicalRect, text: PhysicalRect, reach: number): number | null {
  if (isBeside(field, text) && text.x + text.width <= field.x + 1) return field.x - text.x - text.width;
  const gap = field.y - text.y - text.height;
  const overlaps = text.x < field.x + field.width && text.x + text.width > field.x;
  return gap >= -OVERLAP && gap <= reach && overlaps && isAligned(field, text) ? gap + field.width : null;
}

/** Unlike the heading above a whole line. There may be a picture before the field. */
const isAligned = (field: PhysicalRect, text: PhysicalRect) =>
  [0, 0.5].some((share) => Math.abs(field.x - text.x + share * (field.width - text.width)) <= WIDEST_PICTURE);

function distanceAfter(box: PhysicalRect, text: PhysicalRect): number | null {
  const space = text.x - box.x - box.width;
  return space >= -1 && space <= WIDEST_SPACE && isBeside(box, text) ? space : null;
}

export function isOnTop(field: PhysicalRect, text: PhysicalRect): boolean {
  const gap = field.y - text.y - text.height;
  const indent = field.x - text.x;
  return gap >= -1 && gap <= LINE_GAP && indent >= -1 && indent <= WIDEST_INDENT;
}

export const isRightBefore = (field: PhysicalRect, text: PhysicalRect) =>
  isBeside(field, text) && Math.abs(field.x - text.x - text.width) <= LINE_GAP;

export function isNear(one: PhysicalRect, other: PhysicalRect): boolean {
  const { width, height } = union(one, other);
  return width <= one.width + other.width + FIELD_GAP && height <= one.height + other.height + FIELD_GAP;
}

/** At the other end of the line. */
export const isFarBefore = (field: PhysicalRect, text: PhysicalRect) =>
  field.x - text.x - text.width > Math.max(field.width, FAR);
