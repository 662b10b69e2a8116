import { setTimeout } from 'node:timers/promises';
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { centerOf, holds, inset, intersect } from '../rects';
import { ask, type Ref } from './bus';
import type { Frame } from './element';
import { extentsOf, textOffsetAt } from './extents';
import { entryBeyond, floatingPartAt } from './floatingPart';
import { movedEntryAt } from './movedList';
import { CHILD } from './names';
import { toProgram, toScreen } from './placement';
import { allAt, deepestAt, type PlacedControl, placedControls, smallestAt, smallestOf } from './pointing';
import {
  BOX_ROLES,
  controlTypeOf,
  DATE_PARTS,
  hasState,
  INTERACTIVE_ROLES,
  isInteractive,
  isTextField,
  MENU_ROLES,
  RELATION,
  ROLE,
  rolesOf,
  STATE,
  type States,
} from './roles';
import { hiddenBoxAt, toggleAt } from './toggleGroup';
import {
  actionOf,
  attributesOf,
  childCountOf,
  childrenOf,
  descriptionOf,
  isDateField,
  isNothing,
  nameOf,
  opensPopup,
  parentOf,
  relatedTo,
  roleOf,
  statesOf,
  toolkitOf,
} from './tree';
import { controlsIn } from './webControls';
import { entryAround, isEntry } from './webEntries';
import { holdsBareText, ownText, shownBlocks } from './webText';

/**
 * Browsers answer with a guess at first, which may lie below what is seen, and look for the very control behind
 * the scenes. When nobody has asked before, even the page takes them a while.
 */
const LOOKS = 6;
const LOOKS_AT_NOTHING = 15;
const LOOK_AGAIN_MS = 25;
/** Of a text or picture that belongs to no control. */
const SAME_HITS = 3;

const BOXES = [...BOX_ROLES, ROLE.toggle];
const MOST_SEALED = 2;
const SEALABLE = [...BOXES, ...['Button', 'MenuItem', 'ListItem', 'TabItem', 'Slider'].flatMap(rolesOf)];
/** Searching a page of thousands of controls could use up the time for naming any. */
const SEARCH_MS = 400;
/** Any text can stand in one of these, so only those that answer a click are controls. */
const PLACES = ['ListItem', 'DataItem', 'HeaderItem'].flatMap(rolesOf);
/** Actions of what leaves a click to the parts of the page around it. */
const NOT_ITS_OWN = ['', 'clickAncestor', 'doDefault'];
const HANDLE = 8;
const HIGHEST_ABOVE = 10;
const HIGHEST_LIST = 4;
/** A calendar waits for clicks as a whole, and its days stand further in. */
const MANY_ENTRIES = 12;
const MOST_CELLS = 30;
const HIGHEST_LINE = 60;
/** Of an entry with two lines and room around them. */
const HIGHEST_ROW = 90;
/** Scripts that wait for clicks anywhere in a part of the page make no control of it. */
const isControlSized = ({ width, height }: PhysicalRect) =>
  height > 0 && (height <= HIGHEST_ROW || (height <= 200 && width <= 400));

/** The control of a page, or of the browser around it, that a click at this point means. */
export async function controlInBrowser(frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  const isChromium = (await toolkitOf(frame.ref)) === 'Chromium';
  const placed = isChromium ? placedInTime(frame, SEALABLE) : [];
  // The entries of a closed list keep their places, but are not visible any more.
  const entries = isChromium ? [] : placedInTime(frame, MENU_ROLES, [STATE.visible]);
  const { hit, control } = await settledAt(frame, point);
  const at = toProgram(frame.placement, point);
  const moved = hit && (await movedEntryAt(hit, control, await entries, at).catch(() => null));
  const entry = moved ?? (hit && (await entryBeyond(await entries, hit, at).catch(() => null)));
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
  if (found && !isFrame) return found;
  if (isFrame) {
    const entry = await smallestAt(frame, point, MENU_ROLES);
    if (entry) return entry;
  }
  if (!hit) return smallestAt(frame, point, INTERACTIVE_ROLES);
  return (
    (await bodyOfEditor(hit)) ??
    (await passedText(hit, at).catch(() => null)) ??
    (await cellIn(hit, at).catch(() => null)) ??
    ((await isBesideText(hit, at)) ? null : hit)
  );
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
  const child = await ask<Ref>(hit, 'Accessible.GetChildAtIndex', 'i', before.split(CHILD).length - 2);
  const [place, states] = await Promise.all([extentsOf(child), statesOf(child)]);
  return holds(place, at) && !hasState(states, STATE.showing) ? child : null;
}

/** Firefox answers the whole row for a click beside the text of some cells. */
async function cellIn(hit: Ref, at: PhysicalPoint): Promise<Ref | null> {
  if ((await roleOf(hit)) !== ROLE.tableRow || (await childCountOf(hit)) > MOST_CELLS) return null;
  const cells = await childrenOf(hit);
  const places = await Promise.all(cells.map(extentsOf));
  return cells[places.findIndex((place) => holds(place, at))] ?? null;
}

/** In Firefox, whatever a page hides from readers is told as the line of text that it stands in. */
async function isBesideText(hit: Ref, at: PhysicalPoint): Promise<boolean> {
  if (isInteractive(await roleOf(hit)) || !(await holdsBareText(hit)) || (await isEntry(hit))) return false;
  return (await textOffsetAt(hit, at).catch(() => 0)) < 0;
}

const placedInTime = (frame: Frame, roles: readonly number[], states?: readonly number[]) =>
  placedControls(frame, { roles, states, timeoutMs: SEARCH_MS }).catch(() => []);

/**
 * Chromium leaves out the text in some controls. Pointed at there, it never gets past its guess, so it is asked about
 * the edges beside the text.
 */
async function sealedAt(
  frame: Frame,
  point: PhysicalPoint,
  controls: readonly PlacedControl[],
  answer: Ref | null,
  hit: Ref | null,
): Promise<Ref | null> {
  // So does the whole page for a blank between two texts of a control.
  const isLost = !answer && hit !== null && (await roleOf(hit)) === ROLE.documentWeb;
  const around = allAt(controls, toProgram(frame.placement, point));
  const roles = await Promise.all(around.map(({ control }) => roleOf(control)));
  // Beneath an open list there may be smaller controls than its entries. A slider has no text.
  const nearest = around
    .filter((_, index) => controlTypeOf(roles[index]!) !== 'Slider')
    .slice(0, MOST_SEALED);
  for (const { control, bounds } of nearest) {
    if (control[1] === answer?.[1]) return null;
    if (!isLost && (await childCountOf(control)) > 0) continue;
    for (const edge of edgesOf(toScreen(frame.placement, bounds)))
      if ((await settledAt(frame, edge)).control?.[1] === control[1]) return control;
  }
  return null;
}

/** Without padding, the text reaches one edge or two. */
function edgesOf({ x, y, width, height }: PhysicalRect): PhysicalPoint[] {
  const middle = y + Math.floor(height / 2);
  return [
    { x: x + (width >> 1), y },
    { x: x + Math.min(2, width - 1), y: middle },
    { x: x + width - 1, y: middle },
  ];
}

async function settledAt(
  frame: Frame,
  point: PhysicalPoint,
): Promise<{ hit: Ref | null; control: Ref | null }> {
  let before: Ref | null = null;
  let [lastHit, times] = ['', 0];
  for (let look = 1; ; look++) {
    const hit = await deepestAt(frame, point);
    const control = hit && (await controlAround(hit, frame));
    times = hit && hit[1] === lastHit ? times + 1 : 1;
    lastHit = hit?.[1] ?? '';
    const settled = (control && before?.[1] === control[1]) || times === SAME_HITS;
    if (settled || look >= (hit || frame.menu ? LOOKS : LOOKS_AT_NOTHING)) return { hit, control };
    before = control;
    await setTimeout(LOOK_AGAIN_MS);
  }
}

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

/** Boxes are about as high as the letters beside them, but some have room around them. */
const HIGHEST_LETTER = 20;
const letterHeight = (box: number) => Math.min(box, HIGHEST_LETTER);

/** Whether the page has taken a box out of its line, to show the label in its place as a button. */
const isUnderLabel = async (control: Ref) =>
  BOXES.includes(await roleOf(control)) && (await attributesOf(control)).display === 'block';

/** Clicks pass through the place that many pages keep free for messages, but Chromium answers it beside controls. */
async function isEmptyLayer(part: Ref): Promise<boolean> {
  const [count, text, { height }] = await Promise.all([childCountOf(part), ownText(part), extentsOf(part)]);
  return count === 0 && text === '' && height > HIGHEST_LINE;
}

/** What holds the nearest of the boxes below this layer, and the point too. */
async function boxGroupAt(
  layer: Ref,
  at: PhysicalPoint,
  placed: readonly PlacedControl[],
): Promise<Ref | null> {
  const cover = await extentsOf(layer);
  const gap = ({ bounds: { x } }: PlacedControl) => Math.abs(at.x - x);
  const near = placed
    .filter(({ bounds }) => Math.abs(at.y - centerOf(bounds).y) <= HIGHEST_LETTER)
    .filter(({ bounds }) => holds(cover, centerOf(bounds)))
    .sort((one, other) => gap(one) - gap(other));
  const roles = await Promise.all(near.map(({ control }) => roleOf(control)));
  const box = near[roles.findIndex((role) => BOXES.includes(role))];
  const group = box && (await parentOf(box.control));
  return group && holds(await extentsOf(group), at) ? group : null;
}

/**
 * Chromium leaves out a label that says nothing but the name of the box in it. Pointed at there, it answers some part of
 * the page around.
 */
async function boxLabelledAt(
  frame: Frame,
  hit: Ref | null,
  point: PhysicalPoint,
  placed: readonly PlacedControl[],
): Promise<Ref | null> {
  if (placed.length === 0 || !hit) return null;
  const at = toProgram(frame.placement, point);
  const part = (await isEmptyLayer(hit)) ? await boxGroupAt(hit, at, placed) : hit;
  const hidden = part && (await hiddenBoxAt(part, at).catch(() => null));
  if (!part || hidden || (await childCountOf(part)) === 0) return hidden;
  const toggle = await toggleAt(part, at).catch(() => null);
  if (toggle) return toggle;
  const gap = ({ bounds: { x, width } }: PlacedControl) => Math.max(x - at.x, at.x - x - width);
  const rise = ({ bounds: { y, height } }: PlacedControl) => Math.abs(at.y - y - height / 2);
  const isLevel = (one: PlacedControl) => rise(one) <= letterHeight(one.bounds.height);
  const level = placed.filter((one) => rise(one) <= HIGHEST_LETTER);
  const roles = await Promise.all(level.map(({ control }) => roleOf(control)));
  // A box and its label can stand in an entry of a list.
  const near = level.filter((_, index) => !PLACES.includes(roles[index]!));
  const areOver = await Promise.all(near.map(({ control }) => isUnderLabel(control)));
  const isBefore = ({ bounds: { x } }: PlacedControl) => x <= at.x;
  // Lists of boxes take them out of their lines too.
  const isList = near.some((one, index) => areOver[index] && isBefore(one) && isLevel(one));
  const inLine = near
    .filter((one, index) => (areOver[index] ? isBefore(one) && (!isList || isLevel(one)) : isLevel(one)))
    .sort((one, other) => gap(one) - gap(other) || rise(one) - rise(other));
  const [nearest, next] = inLine;
  if (!nearest || !BOXES.includes(await roleOf(nearest.control))) return null;
  // Boxes in the same corner are hidden, and their labels stand elsewhere.
  if (next && next.bounds.x === nearest.bounds.x && next.bounds.y === nearest.bounds.y) return null;
  const letter = letterHeight(nearest.bounds.height) * 0.75;
  const longest = ((await nameOf(nearest.control)).length + 1) * letter;
  if (gap(nearest) > longest) return null;
  const middle = centerOf(toScreen(frame.placement, nearest.bounds));
  const isCovered = (await settledAt(frame, middle)).control?.[1] !== nearest.control[1];
  return isCovered ? null : nearest.control;
}

/** What answers a click on this text or picture. */
async function controlAround(hit: Ref, frame: Frame): Promise<Ref | null> {
  const control = await clickedAbove(hit, frame);
  if (!control || isInteractive(await roleOf(control)) || (await saysAnything(control))) return control;
  // Effects that show a press lie over their control, and a switch is drawn with parts that wait for clicks themselves.
  const around = await controlAround(await parentOf(control), frame);
  return around && (await isDrawnOn(control, around)) ? around : control;
}

async function saysAnything(part: Ref): Promise<boolean> {
  if (isTextField(await statesOf(part))) return true;
  const [name, tooltip, texts, controls] = await Promise.all([
    nameOf(part),
    descriptionOf(part),
    shownBlocks(part),
    controlsIn(part),
  ]);
  return Boolean(name || tooltip) || texts.length + controls.length > 0;
}

/** Not an icon in a row or on a card, which does something else than these. */
async function isDrawnOn(part: Ref, control: Ref): Promise<boolean> {
  const role = await roleOf(control);
  if (role === ROLE.label || (isInteractive(role) && !PLACES.includes(role))) return true;
  const [own, whole] = await Promise.all([part, control].map(extentsOf));
  return own!.width * own!.height > (whole!.width * whole!.height) / 2;
}

async function clickedAbove(hit: Ref, frame: Frame): Promise<Ref | null> {
  let above = hit;
  let below = hit;
  let ofMany: [list: Ref, entry: Ref] | undefined;
  for (let step = 0; step <= HIGHEST_ABOVE && !isNothing(above) && above[1] !== frame.ref[1]; ) {
    const [role, states, action, parent] = await Promise.all([
      roleOf(above),
      statesOf(above),
      actionOf(above),
      parentOf(above),
    ]);
    const isWritten = hasState(states, STATE.editable);
    // What somebody writes, such as a link, belongs to its field, and can stand any number of levels deep in it.
    if (isWritten && hasState(await statesOf(parent), STATE.editable)) {
      above = parent;
      continue;
    }
    // Firefox tells about the day, the month and the year of a date one by one.
    if (DATE_PARTS.includes(controlTypeOf(role)) && (await isDateField(parent))) return parent;
    if (isTextField(states)) return above;
    const isList = step > 0 && action === 'click' && (await leavesClicks(above, role));
    if (role === ROLE.documentWeb || isList) return null;
    if (role === ROLE.label) {
      const [labelled] = await relatedTo(above, RELATION.labelFor);
      if (labelled && (BOXES.includes(await roleOf(labelled)) || (await isOver(above, labelled))))
        return labelled;
      const drawn = labelled ? null : await boxDrawnBy(above, parent);
      if (drawn) return drawn;
    }
    // Firefox lays the list of a closed drop-down over the drop-down itself.
    if (role === ROLE.menu && controlTypeOf(await roleOf(parent)) === 'ComboBox') return parent;
    if (controlTypeOf(role) === 'ListItem') {
      const list = await closedListAround(above);
      if (list) return list;
    }
    // The browser's own lists, such as suggestions for a field, do not say what a click does.
    const isOwn = !NOT_ITS_OWN.includes(action) || frame.menu === 'own';
    if (isInteractive(role) && (isOwn || !PLACES.includes(role) || (await isChoice(above, role, states))))
      return step > 0 && (await hasOpened(above, hit)) ? null : above;
    if (action === 'click' && isControlSized(await extentsOf(above))) {
      return (step > 0 ? await entryAround(...(ofMany ?? [above, below])) : null) ?? above;
    }
    if ((await childCountOf(parent)) >= MANY_ENTRIES) ofMany ??= [parent, above];
    step++;
    below = above;
    above = parent;
  }
  return null;
}

/** What a button or a drop-down has opened may count as a part of it, but stands elsewhere. */
async function hasOpened(control: Ref, part: Ref): Promise<boolean> {
  if (!['Button', 'ComboBox'].includes(controlTypeOf(await roleOf(control)))) return false;
  const [own, other] = await Promise.all([control, part].map(extentsOf));
  return own!.height > 0 && other!.height > 0 && !intersect(own!, other!);
}

/** Lists and tables that wait for clicks leave them to their entries and cells. */
const leavesClicks = async (ref: Ref, role: number) =>
  rolesOf('List').includes(role) || (await attributesOf(ref)).tag === 'table';

/** An entry that can be selected. Of a row, a click means one of its cells. */
const isChoice = async (entry: Ref, role: number, states: States) =>
  hasState(states, STATE.selectable) && (role !== ROLE.tableRow || (await childCountOf(entry)) === 1);

/**
 * Chromium ties no label to a box that has a name of its own. Style sheets draw switches as empty labels right after
 * their boxes, and tools as labels with a picture, the number of their key and a hidden box.
 */
async function boxDrawnBy(label: Ref, parent: Ref): Promise<Ref | null> {
  const text = (await shownBlocks(label)).join(' ');
  if (/\p{L}/u.test(text)) return null;
  const [within, another] = await controlsIn(label);
  const index = within || text ? 0 : await ask<number>(label, 'Accessible.GetIndexInParent');
  const box = index > 0 ? await ask<Ref>(parent, 'Accessible.GetChildAtIndex', 'i', index - 1) : within;
  return box && !another && BOXES.includes(await roleOf(box)) ? box : null;
}

/** Some pages let a caption lie in its field until something is written there. */
async function isOver(label: Ref, field: Ref): Promise<boolean> {
  const [above, below] = await Promise.all([label, field].map(extentsOf));
  return holds(below!, centerOf(above!)) || holds(above!, centerOf(below!));
}

/** Some pages show the value of a closed drop-down as an entry of a list in it, or of one that opens another list. */
async function closedListAround(entry: Ref): Promise<Ref | null> {
  const middle = centerOf(await extentsOf(entry));
  let above = entry;
  for (let step = 0; step < HIGHEST_LIST; step++) {
    above = await parentOf(above);
    if (isNothing(above)) return null;
    const type = controlTypeOf(await roleOf(above));
    const isDropDown = type === 'ComboBox' || (type === 'List' && (await opensPopup(above)));
    if (isDropDown) return holds(await extentsOf(above), middle) ? above : null;
  }
  return null;
}
