// A step's picture is of the moment of the press, but its texts are located after the program has answered it.
import { unionRects } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import { connectX11 } from '../../x11/connection';
import { matching } from '../matching';
import { centerOf } from '../rects';
import { isOtherText } from './otherText';
import { betweenBorders, inkRuns, type Patch, patchOf } from './patch';
import { type DesktopWindow, windowAt } from './windows';
import { topLevelAt, topLevelOf } from './windowTree';

/** An area of the screen as the step's picture shows it; null where that is not known. */
export type Pictured = (area: PhysicalRect) => Promise<Patch | null>;

/** In letters: more than what separates two of them, and more than a space, unless a line is stretched. */
const GAP = 1.5;
const WIDE_GAP = 3;
/** In line heights. */
const NARROWEST_LETTER = 1 / 3;

export interface SoughtText {
  place: PhysicalRect;
  /** What fills the place in one line; null where that is not known. */
  text: string | null;
  /** Where other texts stand. */
  others: () => Promise<PhysicalRect[]>;
}

/**
 * Where the picture shows the text, as far as it is not covered. Null for one that came only with the answer, such as that
 * of the next page, or that a dialog covers: its blur would hide something else.
 */
export async function placeInPicture(
  window: DesktopWindow,
  sought: SoughtText,
  pictured: Pictured,
): Promise<PhysicalRect | null> {
  const [before, now] = await Promise.all([pictured(sought.place).catch(() => null), patchOf(sought.place)]);
  if (!before || !now) return sought.place;
  /** Whether the window itself shows something else there by now. */
  const isGone = async (part: PhysicalRect) => {
    if (!isOtherText(before, now, part)) return false;
    // A menu or a dialog may have opened over the text.
    const there = await windowAt(await connectX11(), centerOf(part));
    return there?.handle === window.handle && there.popup === undefined;
  };
  const parts = await uncovered(before, sought);
  const seen = unionRects(await matching(parts, async (part) => !(await isGone(part))));
  if (!seen || (await isGone(seen))) return null;
  return !isOtherText(before, now, seen) && (await isBehindOther(window, seen)) ? null : seen;
}

/**
 * Pages draw dialogs over their own texts. One shows by a gap, and what else stands there is its own. Only a later look
 * tells the parts that a menu shows.
 */
async function uncovered(before: Patch, { place, text, others }: SoughtText): Promise<PhysicalRect[]> {
  const letter = text === null ? 0 : Math.max(place.height * NARROWEST_LETTER, place.width / text.length);
  const words = text?.trim().split(/\s+/).length ?? 1;
  const seen = inkRuns(before, place, (words > 1 ? WIDE_GAP : GAP) * letter);
  const whole = unionRects(seen);
  if (!whole) return [];
  // A line is stretched at all its spaces.
  const isWhole = whole.width > place.width - WIDE_GAP * letter && [1, words].includes(seen.length);
  if (text === null || isWhole) return betweenBorders(before, place);
  // Borders and icons are narrow.
  const runs = inkRuns(before, place, GAP * letter, await others());
  return runs.filter(({ width }) => width > WIDE_GAP * letter);
}

/** A menu is no other window: it may show the text itself. */
async function isBehindOther({ handle }: DesktopWindow, place: PhysicalRect): Promise<boolean> {
  const connection = await connectX11();
  const { x, y } = centerOf(place);
  const points = [place.x + 1, x, place.x + place.width - 2].map((at) => ({ x: at, y }));
  const [own, ...there] = await Promise.all([
    topLevelOf(connection, handle),
    ...points.map((point) => topLevelAt(connection, point)),
  ]);
  return !there.includes(own) && (await windowAt(connection, { x, y }))?.popup === undefined;
}
