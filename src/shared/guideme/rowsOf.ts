import type { ImageRect } from '../geometry';
import { centerOf, sameRect } from '../rects';

export interface Placed {
  /** In pixels of a screenshot like the recorded one. */
  bounds: ImageRect;
}

export interface PlacedText extends Placed {
  text: string;
}

/** Texts further away belong to other parts of the window. */
const MOST_TEXTS = 20;

/**
 * The texts that belong to each of the equal controls, as in the rows of a list or on cards. `shown` is in reading order, with
 * the controls among the texts.
 */
export function rowsOf(controls: readonly Placed[], shown: readonly PlacedText[]): PlacedText[][] {
  const placeOf = (control: Placed) => shown.findIndex(({ bounds }) => sameRect(bounds, control.bounds));
  const places = [...new Set(controls.map(placeOf))].filter((place) => place >= 0).sort((a, b) => a - b);
  const ends = places.slice(1).map((next, index) => endOfRow(shown, places[index]!, next));
  // Nothing tells where the first row begins and the last one ends.
  const before = middle(ends.map((end, index) => places[index + 1]! - end));
  const behind = middle(ends.map((end, index) => end - places[index]!));
  return controls.map((control) => {
    const place = placeOf(control);
    if (place < 0) return [];
    const index = places.indexOf(place);
    const start = Math.max(0, place - MOST_TEXTS, ends[index - 1] ?? place - before);
    const end = Math.min(place + MOST_TEXTS, ends[index] ?? place + behind);
    return [...shown.slice(start, place), ...shown.slice(place + 1, end)];
  });
}

/** Between two controls, a row ends before the widest step up or down. */
function endOfRow(shown: readonly Placed[], place: number, next: number): number {
  const between = shown.slice(place, next + 1);
  // Smaller steps are those within a line.
  const unit = Math.min(...between.map(({ bounds }) => bounds.height)) / 2;
  const heights = between.map(({ bounds }) => centerOf(bounds).y);
  const steps = heights.slice(1).map((y, index) => Math.floor(Math.abs(y - heights[index]!) / unit));
  return place + 1 + steps.indexOf(Math.max(...steps));
}

const middle = (counts: number[]) => counts.sort((a, b) => a - b)[(counts.length - 1) >> 1] ?? 0;
