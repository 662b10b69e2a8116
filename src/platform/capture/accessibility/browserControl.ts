import type { PhysicalPoint } from '../../types';
import { holds, inset } from '../rects';
import { ask, type Ref } from './bus';
import { layerOver } from './clippedPart';
import type { Frame } from './element';
import { extentsOf, textOffsetAt } from './extents';
import { entryBeyond, entryInEmptyLayer, floatingPartAt, isInDialogOver } from './floatingPart';
import { partBelowHeading } from './headedEntry';
import { boxLabelledAt } from './labelledBox';
import { movedEntryAt } from './movedList';
import { CHILD } from './names';
import { toProgram } from './placement';
import { type PlacedControl, placedControls, smallestAt, smallestOf } from './pointing';
import {
  controlTypeOf,
  FIELD_ROLES,
  hasState,
  INTERACTIVE_ROLES,
  isInteractive,
  isTextField,
  MENU_ROLES,
  ROLE,
  rolesOf,
  STATE,
  TOGGLE_ROLES,
} from './roles';
import { sealedAt } from './sealedControl';
import { settledAt } from './settledHit';
import {
  actionOf,
  attributesOf,
  childCountOf,
  childOf,
  childrenOf,
  parentOf,
  roleOf,
  statesOf,
  toolkitOf,
} from './tree';
import { valueBoxAround } from './valueField';
import { visibleControls } from './visibleControls';
import { controlAround } from './webClickTarget';
import { isEntry } from './webEntries';
import { isCell } from './webTable';
import { isOnCross } from './webTagCross';
import { holdsBareText } from './webText';

const SEALABLE = [
  ...TOGGLE_ROLES,
  ...['Button', 'MenuItem', 'ListItem', 'TabItem', 'Slider'].flatMap(rolesOf),
];
/** Searching a page of thousands of controls could use up the time for naming any. */
const SEARCH_MS = 400;
const OF_FORMS = [...FIELD_ROLES, ...TOGGLE_ROLES, ROLE.pushButton];
const HANDLE = 8;

/** The control of a page, or of the browser around it, that a click at this point means. */
export async function controlInBrowser(frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  const isChromium = (await toolkitOf(frame.ref)) === 'Chromium';
  const placed = isChromium ? placedInTime(frame, SEALABLE) : [];
  // The entries of a closed list keep their places, but are not visible any more.
  const entries = isChromium ? [] : placedInTime(frame, MENU_ROLES, [STATE.visible]);
  const links = isChromium ? [] : placedInTime(frame, rolesOf('Hyperlink'), [STATE.visible]);
  const { hit, control } = await settledAt(frame, point);
  const at = toProgram(frame.placement, point);
  const layer = hit && !isChromium ? await layerOver(hit, at).catch(() => null) : null;
  if (layer) return smallestAt({ ...frame, ref: layer }, point, INTERACTIVE_ROLES);
  const moved = hit && (await movedEntryAt(hit, control, await entries, at).catch(() => null));
  const entry =
    moved ??
    (hit && (await entryInEmptyLayer(await entries, hit, at).catch(() => null))) ??
    (hit && (await entryBeyond(await entries, hit, at).catch(() => null))) ??
    (hit && (await entryBeyond(await links, hit, at).catch(() => null)));
  if (entry) return entry;
  const floating = hit && !isChromium ? await floatingPartAt(hit, at).catch(() => null) : null;
  if (floating) return (await controlAround(floating, frame)) ?? floating;
  const found =
    (await sealedAt(frame, point, await placed, control, hit)) ??
    (await sliderIn(hit, at, await placed)) ??
    control ??
    (await boxLabelledAt(frame, hit, point, await placed));
  // In its own lists, Chromium may answer no more than the frame around the entries.
  const isFrame = frame.menu === 'own' && (!found || (await roleOf(found)) === ROLE.menu);
  if (found && hit && (await isOnCross(hit, found, at, point).catch(() => false))) return null;
  if (found && !isFrame) return (await partBelowHeading(found, at).catch(() => null)) ?? found;
  if (isFrame) {
    const entry = await smallestAt(frame, point, MENU_ROLES);
    if (entry) return entry;
  }
  // Firefox finds nothing in its panels, nor in a dialog beside its controls, where those of the page lie beneath.
  if (!hit) return frame.menu ? smallestAt(frame, point, INTERACTIVE_ROLES) : null;
  return (
    (await bodyOfEditor(hit)) ??
    (await valueBoxAround(hit).catch(() => null)) ??
    (await passedText(hit, at).catch(() => null)) ??
    (await ownButtonAt(hit, at, await placed)) ??
    ((await isBesideText(hit, at)) ? null : hit)
  );
}

/** Chromium's hit test passes over the buttons of its own title bar. */
async function ownButtonAt(
  hit: Ref,
  at: PhysicalPoint,
  placed: readonly PlacedControl[],
): Promise<Ref | null> {
  const isOfPage = (await attributesOf(hit)).tag !== undefined;
  const button = isOfPage ? undefined : smallestOf(placed, at)?.control;
  return button && !(await isInDialogOver(button, hit)) ? button : null;
}

/** A text editor can be a page of its own, which is higher than what has been written in it. */
async function bodyOfEditor(hit: Ref): Promise<Ref | null> {
  if ((await roleOf(hit)) !== ROLE.documentWeb || (await childCountOf(hit)) !== 1) return null;
  const [body] = await childrenOf(hit);
  return body && isTextField(await statesOf(body)) ? body : null;
}

/** Clicks pass through some texts, such as the hint of a list, and Firefox then answers the part of the page around. */
async function passedText(hit: Ref, at: PhysicalPoint): Promise<Ref | null> {
  const offset = (await toolkitOf(hit)) === 'Gecko' ? await textOffsetAt(hit, at) : -1;
  if (offset < 0) return null;
  const before = await ask<string>(hit, 'Text.GetText', 'ii', 0, offset + 1);
  if (!before.endsWith(CHILD)) return null;
  const child = await childOf(hit, before.split(CHILD).length - 2);
  const [place, states] = await Promise.all([extentsOf(child), statesOf(child)]);
  return holds(place, at) && !hasState(states, STATE.showing) ? child : null;
}

/**
 * In Firefox, whatever a page hides from readers is told as the line of text that it stands in. Cells lay out whole
 * forms, and a click between the fields means none of their texts.
 */
async function isBesideText(hit: Ref, at: PhysicalPoint): Promise<boolean> {
  const isPlain = !isInteractive(await roleOf(hit)) && (await holdsBareText(hit)) && !(await isEntry(hit));
  if (!isPlain && !(await isCellOfForm(hit))) return false;
  const offset = await textOffsetAt(hit, at).catch(() => 0);
  // The line around a field reaches beyond it.
  return offset < 0 || (await ask<string>(hit, 'Text.GetText', 'ii', offset, offset + 1)) === CHILD;
}

async function isCellOfForm(hit: Ref): Promise<boolean> {
  if (!(await isCell(hit)) || (await actionOf(hit)) || hasState(await statesOf(hit), STATE.focusable))
    return false;
  return (await visibleControls(hit, { roles: OF_FORMS, limit: 1, timeoutMs: SEARCH_MS })).length > 0;
}

const placedInTime = (frame: Frame, roles: readonly number[], states?: readonly number[]) =>
  placedControls(frame, { roles, states, timeoutMs: SEARCH_MS }).catch(() => []);

/** The handle of a slider is higher than its track, and a click beside that meets the part of the page around it. */
async function sliderIn(
  hit: Ref | null,
  at: PhysicalPoint,
  placed: readonly PlacedControl[],
): Promise<Ref | null> {
  const near = smallestOf(
    placed.map(({ control, bounds }) => ({ control, bounds: inset(bounds, -HANDLE) })),
    at,
  );
  if (!hit || !near || controlTypeOf(await roleOf(near.control)) !== 'Slider') return null;
  return (await parentOf(near.control))[1] === hit[1] ? near.control : null;
}
