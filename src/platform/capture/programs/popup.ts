// Menus and lists that have a window of their own, but are told as parts of the one that opened them.
import type { PhysicalPoint, PhysicalRect } from '../../types';
import type { Ref } from './bus';
import { extentsOf, isShown } from './extents';
import type { Frame } from './frame';
import { toProgram } from './placement';
import { placedControls, smallestAt } from './pointing';
import { MENU_ROLES, ROLE } from './roles';
import { toolkitOf } from './toolkit';
import { visibleControls } from './visibleControls';

const SAME_SIZE = 8;
/** Some are told without their padding, which is the same on all sides. */
const WIDEST_PADDING = 24;

let last: { key: string; ref: Ref } | null = null;

/** The part of the window that fills this popup, where only its size tells. */
export async function popupIn({ ref, placement }: Frame, popup: PhysicalRect): Promise<Frame | null> {
  if ((await toolkitOf(ref)).placesPopups) return null;
  const { scale } = placement;
  const fits = ({ width, height }: PhysicalRect) => {
    const [wider, higher] = [popup.width - width * scale, popup.height - height * scale];
    const isPadded = wider > 0 && wider <= WIDEST_PADDING * scale && Math.abs(wider - higher) <= 2 * scale;
    return isPadded || Math.hypot(wider, higher) <= SAME_SIZE;
  };
  const framed = async (part: Ref) => {
    const { x, y } = await extentsOf(part);
    return { ref: part, placement: { scale, x: popup.x - x * scale, y: popup.y - y * scale } };
  };
  const key = JSON.stringify([ref, popup]);
  if (last?.key === key && (await isShown(last.ref).catch(() => false))) return framed(last.ref);
  const part = (await placedControls(ref, {})).find(({ bounds }) => fits(bounds))?.control;
  if (!part) return null;
  last = { key, ref: part };
  return framed(part);
}

/** The open menus of a menu bar are found long before a walk over the whole window ends. */
export async function listedEntryAt({ ref, placement }: Frame, point: PhysicalPoint): Promise<Ref | null> {
  const at = toProgram(placement, point);
  const anywhere = smallestAt(ref, at, { roles: MENU_ROLES });
  const [bar] = await visibleControls(ref, { roles: [ROLE.menuBar], limit: 1 });
  return (bar && (await smallestAt(bar, at, { roles: MENU_ROLES }))) ?? anywhere;
}
