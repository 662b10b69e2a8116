import { setTimeout } from 'node:timers/promises';
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { holds, inset } from '../rects';
import { ask, type Ref } from './bus';
import type { Frame } from './element';
import { extentsOf } from './extents';
import { toProgram, toScreen } from './placement';
import { deepestAt, type PlacedControl, placedControls, smallestAt, smallestOf } from './pointing';
import { controlTypeOf, INTERACTIVE_ROLES, isInteractive, isTextField, ROLE, rolesOf } from './roles';
import {
  childCountOf,
  childrenOf,
  isNothing,
  nameOf,
  parentOf,
  relatedTo,
  roleOf,
  statesOf,
  toolkitOf,
} from './tree';

/**
 * Browsers answer with a guess at first, which may lie below what is seen, and look for the very control behind
 * the scenes. When nobody has asked before, even the page takes them a while.
 */
const LOOKS = 6;
const LOOKS_AT_NOTHING = 15;
const LOOK_AGAIN_MS = 25;

const LABEL_FOR = 1;
const BOXES = [...rolesOf('CheckBox'), ...rolesOf('RadioButton'), ROLE.toggle];
const SEALABLE = [...BOXES, ...['Button', 'MenuItem', 'ListItem', 'TabItem', 'Slider'].flatMap(rolesOf)];
/** Searching a page of thousands of controls could use up the time for naming any. */
const SEARCH_MS = 400;
/** Any text can stand in one of these, so only those that answer a click are controls. */
const PLACES = ['ListItem', 'DataItem', 'HeaderItem'].flatMap(rolesOf);
const MOST_WITHIN = 60;
/** Actions of what leaves a click to the parts of the page around it. */
const NOT_ITS_OWN = ['', 'clickAncestor', 'doDefault'];
const HANDLE = 8;
const HIGHEST_ABOVE = 10;
/** Scripts that wait for clicks anywhere in a part of the page make no control of it. */
const HIGHEST_CLICKABLE = 60;

/** The control of a page, or of the browser around it, that a click at this point means. */
export async function controlInBrowser(frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  const sealed = (await toolkitOf(frame.ref)) === 'Chromium' ? placedInTime(frame) : [];
  const answer = await settledAt(frame, point);
  return (
    (await sealedAt(frame, point, await sealed, answer)) ??
    answer ??
    smallestAt(frame, point, INTERACTIVE_ROLES)
  );
}

const placedInTime = (frame: Frame) =>
  placedControls(frame, { roles: SEALABLE, timeoutMs: SEARCH_MS }).catch(() => []);

/**
 * Chromium leaves out the text in some controls. Pointed at there, it never gets past its guess, so it is asked about
 * the edges beside the text.
 */
async function sealedAt(
  frame: Frame,
  point: PhysicalPoint,
  controls: readonly PlacedControl[],
  answer: Ref | null,
): Promise<Ref | null> {
  const nearest = smallestOf(controls, toProgram(frame.placement, point));
  if (!nearest || nearest.control[1] === answer?.[1]) return null;
  if ((await childCountOf(nearest.control)) > 0) return null;
  const { x, y, width, height } = toScreen(frame.placement, nearest.bounds);
  const middle = y + Math.floor(height / 2);
  // Without padding, the text reaches one edge or two.
  const edges = [
    { x: x + (width >> 1), y },
    { x: x + Math.min(2, width - 1), y: middle },
    { x: x + width - 1, y: middle },
  ];
  for (const edge of edges) {
    if ((await settledAt(frame, edge))?.[1] === nearest.control[1]) return nearest.control;
  }
  return null;
}

async function settledAt(frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  let before: Ref | null = null;
  for (let look = 1; ; look++) {
    const found = await deepestAt(frame, point);
    const at = toProgram(frame.placement, point);
    const control = found && ((await controlWithin(found, at)) ?? (await controlAround(found, frame)));
    const settled = control && before?.[1] === control[1];
    if (settled || look >= (found || frame.menu ? LOOKS : LOOKS_AT_NOTHING)) return control ?? found;
    before = control;
    await setTimeout(LOOK_AGAIN_MS);
  }
}

/**
 * The control that a part of the page holds at this point although the browser's hit test does not tell it: some pages
 * lay a transparent one under a picture, and Chromium leaves out a label that says nothing but the name of its box.
 */
async function controlWithin(hit: Ref, at: PhysicalPoint): Promise<Ref | null> {
  const count = await childCountOf(hit);
  if (count === 0 || count > MOST_WITHIN) return null;
  const children = await childrenOf(hit);
  const placed = await Promise.all(
    children.map(async (control) => {
      const [role, bounds] = await Promise.all([roleOf(control), extentsOf(control)]);
      return { control, role, bounds };
    }),
  );
  const controls = placed.filter(({ role }) => isInteractive(role) && !PLACES.includes(role));
  const covered = smallestOf(controls, at) ?? smallestOf(controls.map(withHandle), at);
  if (covered) return covered.control;
  const isText = placed.some(({ role, bounds }) => !isInteractive(role) && holds(bounds, at));
  return isText ? null : boxBeside(controls, at);
}

/** The handle of a slider is higher than its track. */
const withHandle = <T extends PlacedControl & { role: number }>(control: T): T =>
  controlTypeOf(control.role) === 'Slider' ? { ...control, bounds: inset(control.bounds, -HANDLE) } : control;

async function boxBeside(
  controls: readonly (PlacedControl & { role: number })[],
  at: PhysicalPoint,
): Promise<Ref | null> {
  const gap = ({ x, width }: PhysicalRect) => Math.max(x - at.x, at.x - x - width);
  const [nearest] = controls
    .filter(
      ({ role, bounds: { y, height } }) => BOXES.includes(role) && Math.abs(at.y - y - height / 2) <= height,
    )
    .sort((one, other) => gap(one.bounds) - gap(other.bounds));
  if (!nearest) return null;
  const { control, bounds } = nearest;
  // Boxes are about as high as the letters beside them.
  const longest = ((await nameOf(control)).length + 1) * bounds.height * 0.75;
  return gap(bounds) <= longest ? control : null;
}

/** What answers a click on this text or picture. */
async function controlAround(hit: Ref, frame: Frame): Promise<Ref | null> {
  let above = hit;
  for (let step = 0; step <= HIGHEST_ABOVE && !isNothing(above) && above[1] !== frame.ref[1]; step++) {
    const [role, states, action, parent] = await Promise.all([
      roleOf(above),
      statesOf(above),
      ask<string>(above, 'Action.GetName', 'i', 0).catch(() => ''),
      parentOf(above),
    ]);
    if (role === ROLE.documentWeb) return null;
    if (role === ROLE.label) {
      const [labelled] = await relatedTo(above, LABEL_FOR);
      if (labelled && BOXES.includes(await roleOf(labelled))) return labelled;
    }
    // Firefox lays the list of a closed drop-down over the drop-down itself.
    if (role === ROLE.menu && controlTypeOf(await roleOf(parent)) === 'ComboBox') return parent;
    const isOwn = !NOT_ITS_OWN.includes(action);
    if (isTextField(states) || (isInteractive(role) && (isOwn || !PLACES.includes(role)))) return above;
    if (action === 'click' && (await extentsOf(above)).height <= HIGHEST_CLICKABLE) return above;
    above = parent;
  }
  return null;
}
