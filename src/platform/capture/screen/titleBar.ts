// The window manager draws title bars and tells nothing about them. OCR reads their shadowed letters badly.
import type { PhysicalRect } from '../../types';
import { connectX11 } from '../../x11/connection';
import { readCardinals } from '../../x11/properties';
import { intersect } from '../rects';
import { inkedColumns } from './ink';
import { type Pictured, patchAt } from './pictured';
import { placeByInk, type Run } from './textPlace';
import type { DesktopWindow } from './windows';

const LOWEST_BAR = 12;
const BORDER = 2;

/** Where the title bar shows a part of the title; nowhere when there is no bar, or the title is cut short. */
export async function placesInTitleBar(
  window: DesktopWindow,
  part: Run,
  pictured: Pictured,
): Promise<PhysicalRect[]> {
  const connection = await connectX11();
  const [, , top = 0] = await readCardinals(connection, window.handle, '_NET_FRAME_EXTENTS');
  const { pixel_width: width, pixel_height: height } = connection.screen;
  const inside = { ...window.bounds, y: window.bounds.y + BORDER, height: top - 2 * BORDER };
  const bar = top >= LOWEST_BAR && intersect(inside, { x: 0, y: 0, width, height });
  const patch = bar && (await patchAt(bar, pictured));
  if (!bar || !patch) return [];
  // The icon and the buttons stand apart from the title, or else directly before it.
  const groups: Run[][] = [];
  for (const run of inkedColumns(patch.pixels)) {
    const group = groups.at(-1);
    if (group && run.start - group.at(-1)!.end < top / 2) group.push(run);
    else groups.push([run]);
  }
  const [title = []] = groups.sort((one, other) => other.length - one.length);
  const place = [title, title.slice(1), title.slice(2)]
    .map((ink) => ink[0] && placeByInk(ink.at(-1)!.end - ink[0].start, window.title, part, ink))
    .find(Boolean);
  return place
    ? [{ ...bar, x: bar.x + Math.floor(place.start), width: Math.ceil(place.end - place.start) }]
    : [];
}
