// A quick press takes a control away before its program has said what was pressed, and it then names what lay beneath.
// That control was not on the screen at the press, which its pixels show.
import { growRect } from '@shared/rects';
import type { PhysicalPoint } from '../../types';
import { connectX11 } from '../../x11/connection';
import { intersect } from '../rects';
import type { NativeElement } from '../types';
import { differs, type Patch, patchOf } from './patch';
import { type DesktopWindow, windowAt } from './windows';

const REACH = { x: 160, y: 24 };
/** Where toolkits draw a frame around a button while it is pressed. */
const FRAME = 4;
/** A press changes their look, or takes them away. */
const CHANGING = ['CheckBox', 'RadioButton', 'MenuItem', 'ListItem', 'ComboBox', 'Edit', 'Slider'];

/** What the screen shows around a point just now. */
export function patchAround({ x, y }: PhysicalPoint): Promise<Patch | null> {
  return patchOf({ x: x - REACH.x, y: y - REACH.y, width: 2 * REACH.x, height: 2 * REACH.y });
}

/** Whether this control has taken the place of the one that was clicked, not a window that hides both. */
export async function isNewThere(
  element: NativeElement,
  point: PhysicalPoint,
  before: Patch,
  window: DesktopWindow | null,
): Promise<boolean> {
  const covered = await wasCovered(element, point, before);
  if (!covered || window?.popup) return covered;
  const now = await windowAt(await connectX11(), point);
  return now?.handle === window?.handle && !now?.popup;
}

/** Whether something else stood in the place of this control when the patch was taken. */
export async function wasCovered(
  { controlType, bounds }: NativeElement,
  point: PhysicalPoint,
  before: Patch,
): Promise<boolean> {
  if (CHANGING.includes(controlType)) return false;
  // Too plain to show whether it was there.
  if (controlType === 'ScrollBar') return true;
  const now = await patchAround(point);
  const face = intersect(growRect(bounds, -FRAME), before.area);
  return now !== null && face !== null && differs(before, now, face);
}
