import type { PhysicalRect } from '../../types';
import type { Frame } from './element';
import { extentsOf } from './extents';
import { type PlacedControl, placedControls } from './pointing';
import { ROLE } from './roles';
import { isShown } from './tree';

let last: { key: string; popover: PlacedControl } | null = null;

/** The control of a GTK 4 window that this popup shows. Only its size tells. */
export async function popoverOf(frame: Frame, popup: PhysicalRect): Promise<PlacedControl | undefined> {
  const { scale } = frame.placement;
  const fits = ({ width, height }: PhysicalRect) =>
    Math.hypot(width * scale - popup.width, height * scale - popup.height) <= 4;
  const key = JSON.stringify([frame.ref, popup]);
  if (last?.key === key) {
    const { control } = last.popover;
    const bounds = await extentsOf(control).catch(() => null);
    if (bounds && fits(bounds) && (await isShown(control).catch(() => false))) return { control, bounds };
  }
  // Most are menus, and the search for the first menu ends long before one through the whole window.
  for (const wanted of [{ roles: [ROLE.menu], limit: 1 }, {}]) {
    const popover = (await placedControls(frame, wanted)).find(({ bounds }) => fits(bounds));
    if (!popover) continue;
    last = { key, popover };
    return popover;
  }
  return undefined;
}
