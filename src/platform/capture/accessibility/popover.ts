import type { PhysicalRect } from '../../types';
import { ask, type Ref } from './bus';
import type { Frame } from './element';
import { extentsOf, isShown } from './extents';
import type { Placement } from './placement';
import type { PlacedControl } from './pointing';
import { isNothing, parentOf } from './tree';
import { visibleControls } from './visibleControls';

const SAME_SIZE = 8;
/** Some are told without their padding, which is the same on all sides. */
const WIDEST_PADDING = 24;
const UNEVEN = 2;
const DEEPEST = 20;
/** The layer of popovers. */
const POPUP = 5;

let last: { key: string; popover: PlacedControl } | null = null;
/** What was pointed at before the popup opened. */
let opener: Ref | null = null;

export function noteOpener(control: Ref): void {
  opener = control;
}

const fitsInto = (popup: PhysicalRect, scale: number) => (told: PhysicalRect) => {
  const [width, height] = [popup.width - told.width * scale, popup.height - told.height * scale];
  const isPadded = width > 0 && width <= WIDEST_PADDING * scale && Math.abs(width - height) <= UNEVEN * scale;
  return isPadded || Math.hypot(width, height) <= SAME_SIZE;
};

/** How what stands in a popover lies on the screen: GTK 4 places it at the button that opened it. */
export const placementIn = ({ bounds: { x, y } }: PlacedControl, popup: PhysicalRect, scale: number) => ({
  scale,
  x: popup.x - x * scale,
  y: popup.y - y * scale,
});

const popovers = new WeakMap<Ref, Promise<Ref | null>>();

/**
 * The same for a field that stands in one of these popups of its GTK 4 window. Null for one that stands in none, and
 * 'unknown' while its popover opens or changes its size.
 */
export async function placementOfField(
  field: Ref,
  popups: readonly PhysicalRect[],
  scale: number,
): Promise<Placement | null | 'unknown'> {
  const around = popovers.get(field) ?? popoverAround(field);
  popovers.set(field, around);
  const control = await around;
  if (!control) return null;
  const popover = { control, bounds: await extentsOf(control) };
  const popup = popups.find((one) => fitsInto(one, scale)(popover.bounds));
  return popup ? placementIn(popover, popup, scale) : 'unknown';
}

async function popoverAround(ref: Ref): Promise<Ref | null> {
  let above = ref;
  for (let step = 0; step < DEEPEST && !isNothing(above); step++) {
    const [layer, parent] = await Promise.all([
      ask<number>(above, 'Component.GetLayer').catch(() => 0),
      parentOf(above),
    ]);
    if (layer === POPUP) return above;
    above = parent;
  }
  return null;
}

/** The control of a GTK 4 window that this popup shows. Only its size tells. */
export async function popoverOf(frame: Frame, popup: PhysicalRect): Promise<PlacedControl | undefined> {
  const fits = fitsInto(popup, frame.placement.scale);
  const key = JSON.stringify([frame.ref, popup]);
  if (last?.key === key) {
    const { control } = last.popover;
    const bounds = await extentsOf(control).catch(() => null);
    if (bounds && fits(bounds) && (await isShown(control).catch(() => false))) return { control, bounds };
  }
  // Most hang from what was pressed, which is found long before a search through the whole window ends.
  const near = opener?.[0] === frame.ref[0] && (await parentOf(opener).catch(() => null));
  for (const root of near ? [near, frame.ref] : [frame.ref]) {
    const [control] = await visibleControls(root, { fits, limit: 1 }).catch(() => []);
    if (!control) continue;
    const popover = { control, bounds: await extentsOf(control) };
    last = { key, popover };
    return popover;
  }
  return undefined;
}
