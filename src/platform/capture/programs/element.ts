import { setTimeout } from 'node:timers/promises';
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { withoutSecrets } from '../addressSecrets';
import { processName } from '../processes';
import { holds, intersect } from '../rects';
import type { DesktopWindow } from '../screen/windows';
import type { NativeElement } from '../types';
import { askingOnce, processOf, type Ref } from './bus';
import { drawnExtentsOf, extentsOf, HIGHEST_INPUT, isShown } from './extents';
import { type Frame, frameOf, frameOfPopup } from './frame';
import { isInPage } from './inPage';
import { labelOf } from './label';
import { looksLikePasswordField } from './passwords';
import { type Placement, toProgram, toScreen } from './placement';
import { controlAt } from './pointing';
import { chosenFrom, focusedListIn, listedEntryAt, openListIn, panelIn, popupIn, sharedEntry } from './popup';
import { CONTAINER_TYPES, controlTypeOf, isInteractive, isTextField } from './roles';
import { toolkitOf } from './toolkit';
import { attributesOf, roleOf, statesOf, toolkitNameOf } from './tree';
import { wholeExtentsOf } from './wholeExtents';

/** Pages show the tooltip of an icon once the pointer has rested on it, which takes up to two more looks. */
const WIDEST_ICON = 64;
const TOOLTIP_MS = 100;

const isIcon = ({ width, height }: PhysicalRect) => Math.max(width, height) <= WIDEST_ICON;

export const describeElement = (ref: Ref, placement: Placement) => askingOnce(() => describe(ref, placement));

async function describe(ref: Ref, placement: Placement): Promise<NativeElement> {
  const [role, states, input, attributes, toolkit, pid] = await Promise.all([
    roleOf(ref),
    statesOf(ref),
    drawnExtentsOf(ref),
    attributesOf(ref),
    toolkitNameOf(ref),
    processOf(ref[0]),
  ]);
  const controlType = isTextField(states) && !isInteractive(role) ? 'Edit' : controlTypeOf(role);
  // A page, a window or a large box names what it shows, not something to click.
  const isLarge = controlType === 'Group' && input.height > HIGHEST_INPUT;
  const isPlace = isLarge || controlType === 'Document' || controlType === 'Window';
  const [told, bounds, inPage, isPassword] = await Promise.all([
    isPlace ? '' : labelOf(ref, controlType),
    wholeExtentsOf(ref),
    toolkitOf(ref).then(({ hasPages }) => (hasPages ? isInPage(ref).catch(() => undefined) : undefined)),
    controlType === 'Edit' && looksLikePasswordField(ref, placement),
  ]);
  const label = withoutSecrets(told);
  const place = toScreen(placement, bounds);
  // Not every program tells the icons in its panes. The pane itself is nothing to point out.
  const isUntold = !label && CONTAINER_TYPES.includes(controlType) && !isIcon(place);
  return {
    name: label,
    label,
    controlType,
    bounds: isUntold ? { ...place, width: 0, height: 0 } : place,
    textBounds: toScreen(placement, input),
    isPassword,
    isInPage: inPage,
    processName: processName(pid),
    frameworkId: toolkit,
    automationId: attributes.id ?? '',
  };
}

export interface FoundElement {
  element: NativeElement;
  /** Naming it took many more questions. */
  foundAt: number;
  /** Web pages answer a press at once, other programs when the button is released. */
  answersPress: boolean;
}

/** The control of this window that a click at the point means. Rejects when the program takes it away meanwhile. */
export async function findElementAt(
  window: DesktopWindow,
  point: PhysicalPoint,
): Promise<FoundElement | null> {
  const found = await (window.popup ? entryAt(window, window.popup, point) : partAt(window, point));
  if (!found) return null;
  const foundAt = Date.now();
  const { hasPages } = await toolkitOf(found.control);
  const describe = () => describeElement(found.control, found.frame.placement);
  let element = await describe();
  for (let look = 0; look < 2 && hasPages && !element.label && element.bounds.width <= WIDEST_ICON; look++)
    element = await setTimeout(TOOLTIP_MS)
      .then(describe)
      .catch(() => element);
  if (window.popup) {
    // Qt 5 tells the entries of a drop-down wider than its list. And one browser tells those of a page's list as parts of the
    // page, another one as its own menu.
    const bounds = intersect(element.bounds, window.popup) ?? { ...element.bounds, width: 0, height: 0 };
    element = { ...element, bounds, isInPage: undefined };
  }
  return { element, foundAt, answersPress: hasPages };
}

export const elementAt = async (window: DesktopWindow, point: PhysicalPoint): Promise<NativeElement | null> =>
  (await findElementAt(window, point))?.element ?? null;

interface Found {
  frame: Frame;
  control: Ref;
}

async function partAt(window: DesktopWindow, point: PhysicalPoint): Promise<Found | null> {
  const frame = await frameOf(window);
  if (!frame) return null;
  const control = await controlAt(await layerAt(frame, point), point);
  return control && { frame, control };
}

/** What lies over the rest of the window there, or else the window itself. */
async function layerAt(frame: Frame, point: PhysicalPoint): Promise<Frame> {
  const at = toProgram(frame.placement, point);
  for (const ref of await (await toolkitOf(frame.ref)).layersIn(frame.ref)) {
    if (holds(await extentsOf(ref), at) && (await isShown(ref))) return { ...frame, ref };
  }
  return frame;
}

/** In a menu, a list or a panel: never what lies beneath. */
async function entryAt(
  window: DesktopWindow,
  popup: PhysicalRect,
  point: PhysicalPoint,
): Promise<Found | null> {
  const inPart = async (part: Frame | null): Promise<Found | null> => {
    const control = part && (await controlAt(part, point));
    return control && { frame: part, control };
  };
  const [frame, own] = await Promise.all([frameOf(window), frameOfPopup(window)]);
  const entry = await inPart(own ?? (frame && (await popupIn(frame, popup))));
  if (entry || !frame) return entry;
  const shared = await sharedEntry(frame);
  // Its place is that in the other menu: only the point is known.
  if (shared) return { frame: { ...frame, placement: { ...point, scale: 0 } }, control: shared };
  const panel = await panelIn(frame, popup);
  const part = await inPart(panel);
  // Firefox finds some entries only as the menu around them.
  if (part && controlTypeOf(await roleOf(part.control)) !== 'Menu') return part;
  const chosen = await inPart(await focusedListIn(frame, popup));
  if (chosen) return chosen;
  const listed = (await listedEntryAt(panel ?? frame, popup, point)) ?? (await chosenFrom(frame, popup));
  return listed ? { frame, control: listed } : inPart(await openListIn(frame, popup));
}
