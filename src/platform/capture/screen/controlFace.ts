// A quick press takes a control away before its program has said what was pressed, and it then names what lay beneath.
// That control was not on the screen at the press, which its pixels show.
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { connectX11 } from '../../x11/connection';
import { inset, intersect } from '../rects';
import type { NativeElement } from '../types';
import type { Pixels } from './pixels';
import { grabDrawable } from './underlay';

const REACH = { x: 160, y: 24 };
const EDGE = 48;
/** Where toolkits draw a frame around a button while it is pressed. */
const FRAME = 4;
/** Fewer changed edge pixels are a caret or a focus ring. */
const FEWEST_CHANGED = 40;
/** A press changes their look, or takes them away. */
const CHANGING = ['CheckBox', 'RadioButton', 'MenuItem', 'ListItem', 'ComboBox', 'Edit', 'Slider'];

export interface Patch {
  area: PhysicalRect;
  pixels: Pixels;
}

/** What the screen shows around a point just now. */
export function patchAround({ x, y }: PhysicalPoint): Promise<Patch | null> {
  return patchOf({ x: x - REACH.x, y: y - REACH.y, width: 2 * REACH.x, height: 2 * REACH.y });
}

export async function patchOf(wanted: PhysicalRect): Promise<Patch | null> {
  const connection = await connectX11();
  const { pixel_width: width, pixel_height: height } = connection.screen;
  const area = intersect(wanted, { x: 0, y: 0, width, height });
  return area && { area, pixels: await grabDrawable(connection, connection.root, area) };
}

/** Whether something else stood in the place of this control when the patch was taken. */
export async function wasCovered(
  element: NativeElement,
  point: PhysicalPoint,
  before: Patch,
): Promise<boolean> {
  if (CHANGING.includes(element.controlType)) return false;
  // Too plain to show whether it was there.
  if (element.controlType === 'ScrollBar') return true;
  const [now, face] = [await patchAround(point), intersect(inset(element.bounds, FRAME), before.area)];
  return now !== null && face !== null && differs(before, now, face);
}

/** Whether two patches show different things in an area that both hold. */
export function differs(before: Patch, now: Patch, area: PhysicalRect): boolean {
  let [changed, kept] = [0, 0];
  for (let y = area.y; y < area.y + area.height; y++) {
    for (let x = area.x + 1; x < area.x + area.width; x++) {
      const [was, is] = [isEdge(before, x, y), isEdge(now, x, y)];
      if (was !== is) changed++;
      else if (was) kept++;
    }
  }
  return changed >= FEWEST_CHANGED && changed > 2 * kept;
}

/** Letters keep their edges when a hover or a press changes their colours. */
export function isEdge({ area, pixels: { data } }: Patch, x: number, y: number): boolean {
  const green = ((y - area.y) * area.width + x - area.x) * 4 + 1;
  return Math.abs(data[green]! - data[green - 4]!) > EDGE;
}
