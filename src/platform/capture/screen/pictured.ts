// A step's picture is of the moment of the press, but its texts are located after the program has answered it.
import type { PhysicalRect } from '../../types';
import { connectX11 } from '../../x11/connection';
import { centerOf } from '../rects';
import { differs, hasEdges, type Patch, patchOf } from './patch';
import { type DesktopWindow, windowAt } from './windows';
import { topLevelAt, topLevelOf } from './windowTree';

/** An area of the screen as the step's picture shows it; null where that is not known. */
export type Pictured = (area: PhysicalRect) => Promise<Patch | null>;

/**
 * False for a text that came only with the answer, such as that of the next page, or that a dialog covers: its blur
 * would hide something else.
 */
export async function isInPicture(
  window: DesktopWindow,
  place: PhysicalRect,
  pictured: Pictured,
): Promise<boolean> {
  const [before, now] = await Promise.all([pictured(place).catch(() => null), patchOf(place)]);
  if (!before || !now) return true;
  if (!differs(before, now, place)) return !(await isBehindOther(window, place));
  if (!hasEdges(before, place)) return false;
  // A menu or a dialog may have opened over the text.
  const there = await windowAt(await connectX11(), centerOf(place));
  return there?.handle !== window.handle || there.popup !== undefined;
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
