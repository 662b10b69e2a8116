import { covers, growRect } from '@shared/rects';
import type { PhysicalPoint } from '../../types';
import { matching } from '../matching';
import { holds } from '../rects';
import type { Ref } from './bus';
import { drawnExtentsOf, extentsOf, HIGHEST_INPUT, ROOM_BESIDE, relatedTo } from './extents';
import type { Frame } from './frame';
import { deepestAt, holderAt, settledAt, toldByPage } from './hitTest';
import { toProgram } from './placement';
import {
  controlTypeOf,
  hasState,
  INTERACTIVE_ROLES,
  isInteractive,
  isTextField,
  ROLE,
  rolesOf,
  STATE,
} from './roles';
import { toolkitOf } from './toolkit';
import {
  childCountOf,
  childOf,
  holderOf,
  isNothing,
  isWithin,
  lastFocus,
  matchesIn,
  nameOf,
  nextOf,
  parentOf,
  roleOf,
  sameRef,
  statesOf,
} from './tree';
import { type PlacedControl, placedControls, type Wanted } from './visibleControls';

/** How far above a text or a picture the control may be on which it is drawn. */
const CONTROL_ABOVE = 6;
const HIGHEST_DROP_DOWN = 4;
const CELL_HOLDERS = ['List', 'Table', 'Tree'].flatMap(rolesOf);
const SET_BY_CLICK = [...['CheckBox', 'RadioButton', 'Slider'].flatMap(rolesOf), ROLE.toggle];
/** What stands behind what a page draws, and how far above that both may be. */
const INPUTS = [...['ComboBox', 'Edit', 'Spinner'].flatMap(rolesOf), ...SET_BY_CLICK];
const INPUT_ABOVE = 3;
const MOST_INPUTS = 6;
const LETTER = 10;
const DRAWN_LINE = 20;

/** The control that a click at this point means, not the text or picture drawn on it. */
export async function controlAt(frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  const at = toProgram(frame.placement, point);
  const { padding, hasPages, wholeField } = await toolkitOf(frame.ref);
  const found = await partAt(frame.ref, at);
  const control = found && (await controlAround(found, frame.ref, at));
  const type = control ? controlTypeOf(await roleOf(control)) : null;
  if (found && hasPages) {
    const mayHoldBox = !type || ['DataItem', 'ListItem'].includes(type);
    const mayBeDrawn = !control || (type === 'ComboBox' && !(await nameOf(control)));
    const meant =
      (mayHoldBox && (await boxAt(control ?? found, at))) ||
      (mayBeDrawn && (await drawnInput(control ?? found, at)));
    if (meant) return meant;
  }
  if (control) return wholeField(control, await roleOf(control));
  // Some containers do not know what stands in them at a point, and a page's shade hides the menu that follows it.
  const isEmpty = found && hasPages && (await childCountOf(found)) === 0;
  const within = (isEmpty ? await nextOf(found) : null) ?? found ?? frame.ref;
  const near = growRect({ ...at, width: 1, height: 1 }, padding);
  const part = await smallestAt(
    within,
    at,
    { roles: [...INTERACTIVE_ROLES, ...CELL_HOLDERS], near },
    padding,
  );
  // The cells of tables and trees are not listed, but a hit test in them finds one.
  const role = part && (await roleOf(part));
  if (part && CELL_HOLDERS.includes(role!)) return (await deepestAt(part, at)) ?? part;
  const dropDown = part && controlTypeOf(role!) === 'ListItem' ? await closedDropDownOf(part) : null;
  if (part || !found || hasPages) return dropDown ?? part ?? found;
  const unlisted = await unlistedAt(frame.ref, found, at).catch(() => null);
  return unlisted ? controlAt({ ...frame, ref: unlisted }, point) : found;
}

/** What lies over another part may not be listed. Where the keyboard was in it last, the way up leads there. */
async function unlistedAt(root: Ref, found: Ref, at: PhysicalPoint): Promise<Ref | null> {
  const focused = lastFocus.get(root[0]);
  const around = focused ? await holderAt(await parentOf(focused), at) : root;
  if (sameRef(around, root) || !(await isWithin(around, root)) || (await isWithin(found, around)))
    return null;
  return hasState(await statesOf(around), STATE.showing) ? around : null;
}

/** Browsers do not tell the text beside a box to tick, nor the handle of a slider, but what they stand in. */
async function boxAt(part: Ref, at: PhysicalPoint): Promise<Ref | null> {
  const boxes = await placedControls(part, { roles: SET_BY_CLICK });
  /** In heights of the box, or of the line that a page draws instead of it. */
  const offLine = ({ bounds: { y, height } }: PlacedControl) =>
    Math.abs(at.y - y - height / 2) / (height < LETTER ? DRAWN_LINE : height);
  const beside = boxes.filter((box) => box.bounds.x <= at.x && offLine(box) <= 1);
  const [nearest] = beside.sort(
    (one, other) => Math.round(offLine(one)) - Math.round(offLine(other)) || other.bounds.x - one.bounds.x,
  );
  if (!nearest) return null;
  const { x, width, height } = nearest.bounds;
  // Boxes are about as high as the letters beside them.
  const widestText = ((await nameOf(nearest.control)).length + 1) * Math.max(height, LETTER);
  return at.x < x + width + widestText ? nearest.control : null;
}

/** Pages draw switches, fields and drop-down lists over the real input, which has the name. */
async function drawnInput(part: Ref, at: PhysicalPoint): Promise<Ref | null> {
  let around = part;
  for (let step = 0; step <= INPUT_ABOVE; step++) {
    const place = await extentsOf(around);
    // An open list belongs to its drop-down, but does not lie in it.
    if (place.height > HIGHEST_INPUT || !holds(place, at)) return null;
    const inputs = await matchesIn(around, { roles: INPUTS, limit: MOST_INPUTS });
    const there = await matching(inputs, async (input) => {
      const drawn = await drawnExtentsOf(input);
      return holds(drawn, at) || place.width <= drawn.width + ROOM_BESIDE;
    });
    const named = await matching(there, async (input) => (await nameOf(input)) !== '');
    if (there.length > 0) return named.length <= 1 ? (named[0] ?? there[0]!) : null;
    around = await parentOf(around);
  }
  return null;
}

/** What the program itself says is at a point. */
async function partAt(root: Ref, at: PhysicalPoint): Promise<Ref | null> {
  const { hitTest } = await toolkitOf(root);
  if (hitTest === 'none') return null;
  if (hitTest === 'settles') return settledAt(root, at);
  if (hitTest === 'guesses') return toldByPage(root, at);
  const found = await deepestAt(root, at);
  const embedded = found && (await embeddedIn(found).catch(() => null));
  return embedded ? ((await deepestAt(embedded, at)) ?? embedded) : found;
}

/** Another program can show its part of a window, such as the web page in a mail program. */
async function embeddedIn(part: Ref): Promise<Ref | null> {
  if ((await childCountOf(part)) !== 1) return null;
  const inner = await childOf(part, 0);
  return isNothing(inner) || inner[0] === part[0] ? null : inner;
}

async function controlAround(part: Ref, root: Ref, at: PhysicalPoint): Promise<Ref | null> {
  let above = part;
  for (let step = 0; step <= CONTROL_ABOVE && !sameRef(above, root) && !isNothing(above); step++) {
    const [role, states, bounds, parent] = await Promise.all([
      roleOf(above),
      statesOf(above),
      extentsOf(above),
      parentOf(above),
    ]);
    if (isInteractive(role) || isTextField(states)) {
      // An open list belongs to its drop-down, but does not lie in it, and a menu is no entry.
      if (step > 0 && (role === ROLE.menu || !holds(bounds, at))) return null;
      // The list of a closed drop-down can lie over the drop-down itself.
      const isValue =
        controlTypeOf(await roleOf(parent)) === 'ComboBox' && holds(await extentsOf(parent), at);
      return isValue ? parent : above;
    }
    // A click on the text of a box ticks it.
    const [labelled] = await relatedTo(above, 'labelFor').catch(() => []);
    if (labelled) return labelled;
    above = parent;
  }
  return null;
}

/**
 * The chosen entry of a closed drop-down is told as showing, and may lie over the drop-down itself. Not every program says
 * that a drop-down is open, but its list then reaches beyond it.
 */
export async function closedDropDownOf(entry: Ref): Promise<Ref | null> {
  const dropDown = await holderOf(entry, rolesOf('ComboBox'), HIGHEST_DROP_DOWN);
  if (!dropDown || hasState(await statesOf(dropDown), STATE.expanded)) return null;
  const list = await extentsOf(await parentOf(entry));
  return covers(await extentsOf(dropDown), list) ? dropDown : null;
}

/** For programs that cannot tell what is at a point. */
export const smallestAt = async (
  root: Ref,
  at: PhysicalPoint,
  wanted: Wanted,
  padding = 0,
): Promise<Ref | null> => smallestOf(await placedControls(root, wanted), at, padding);

export function smallestOf(controls: readonly PlacedControl[], at: PhysicalPoint, padding = 0): Ref | null {
  const area = ({ bounds }: PlacedControl) => bounds.width * bounds.height;
  const sorted = controls.toSorted((one, other) => area(one) - area(other));
  const at0 = (reach: number) => sorted.find(({ bounds }) => holds(growRect(bounds, reach), at))?.control;
  return at0(0) ?? at0(padding / 2) ?? at0(padding) ?? null;
}
