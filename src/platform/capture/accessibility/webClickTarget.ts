import type { PhysicalRect } from '../../types';
import { centerOf, holds, intersect } from '../rects';
import type { Ref } from './bus';
import type { Frame } from './element';
import { extentsOf } from './extents';
import { isMeasure } from './names';
import {
  controlTypeOf,
  DATE_PARTS,
  hasState,
  isInteractive,
  isTextField,
  RELATION,
  ROLE,
  rolesOf,
  STATE,
  type States,
  TOGGLE_ROLES,
} from './roles';
import {
  actionOf,
  ancestorsOf,
  attributesOf,
  childCountOf,
  descriptionOf,
  isDateField,
  isNothing,
  nameOf,
  parentOf,
  relatedTo,
  roleOf,
  siblingOf,
  statesOf,
} from './tree';
import { isClosedList, valueBoxAround, valueFieldIn } from './valueField';
import { controlsIn } from './webControls';
import { entryAround } from './webEntries';
import { shownBlocks } from './webText';

/** Any text can stand in one of these, so only those that answer a click are controls. */
export const PLACES = ['ListItem', 'DataItem', 'HeaderItem'].flatMap(rolesOf);
/** Actions of what leaves a click to the parts of the page around it. */
const NOT_ITS_OWN = ['', 'clickAncestor', 'doDefault'];
const HIGHEST_ABOVE = 10;
const HIGHEST_LIST = 4;
/** A calendar waits for clicks as a whole, and its days stand further in. */
const MANY_ENTRIES = 12;
/** Of an entry with two lines and room around them. */
export const HIGHEST_ROW = 90;
/** Scripts that wait for clicks anywhere in a part of the page make no control of it. */
const isControlSized = ({ width, height }: PhysicalRect) =>
  height > 0 && (height <= HIGHEST_ROW || (height <= 200 && width <= 600));

/** What answers a click on this text or picture. */
export async function controlAround(hit: Ref, frame: Frame): Promise<Ref | null> {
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
  // Handles of sliders show where they stand.
  return Boolean(name || (tooltip && !isMeasure(tooltip))) || texts.length + controls.length > 0;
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
    // Firefox tells about the day, the month and the year of a date one by one.
    if (DATE_PARTS.includes(controlTypeOf(role)) && (await isDateField(parent))) return parent;
    const isWritten = hasState(states, STATE.editable);
    // What somebody writes, such as a link, belongs to its field, and can stand any number of levels deep in it.
    if (isWritten && hasState(await statesOf(parent), STATE.editable)) {
      above = parent;
      continue;
    }
    if (isTextField(states)) return above;
    const dropDown = await dropDownShownBy(above, role, parent);
    if (dropDown) return dropDown;
    const isList = step > 0 && action === 'click' && (await leavesClicks(above, role));
    if (role === ROLE.documentWeb || isList) return null;
    if (role === ROLE.label) {
      const meant = await meantByLabel(above);
      if (meant) return meant;
    }
    // The browser's own lists, such as suggestions for a field, do not say what a click does.
    const isOwn = !NOT_ITS_OWN.includes(action) || frame.menu === 'own';
    if (isInteractive(role) && (isOwn || !PLACES.includes(role) || (await isChoice(above, role, states)))) {
      if (step > 0 && (await hasOpened(above, hit))) return null;
      return step > 0 && (await isRowOfCells(above, role)) ? below : above;
    }
    if (action === 'click' && (await fillsDropDown(above, parent))) return parent;
    if (action === 'click' && isControlSized(await extentsOf(above))) {
      if (step > 0 && (await isRowOfCells(above, role))) return below;
      const isPart = step > 0 && !(await valueFieldIn(above));
      return (isPart ? await entryAround(...(ofMany ?? [above, below])) : null) ?? above;
    }
    if ((await childCountOf(parent)) >= MANY_ENTRIES) ofMany ??= [parent, above];
    step++;
    below = above;
    above = parent;
  }
  return null;
}

/** The closed drop-down whose value this part of the page shows. */
async function dropDownShownBy(part: Ref, role: number, parent: Ref): Promise<Ref | null> {
  const type = controlTypeOf(role);
  if (type === 'List') return (await isClosedList(part)) ? part : null;
  if (type === 'ListItem') return (await closedListAround(part)) ?? valueBoxAround(part);
  // Firefox lays the list over the drop-down itself.
  const isOver = role === ROLE.menu && controlTypeOf(await roleOf(parent)) === 'ComboBox';
  return isOver ? parent : null;
}

/** What a click on a label does something to, unless that is a field, which only gets the keyboard. */
async function meantByLabel(label: Ref): Promise<Ref | null> {
  if (await saysMoreThanBox(label)) return label;
  const [labelled] = await relatedTo(label, RELATION.labelFor);
  if (!labelled) return boxDrawnBy(label);
  const isMeant = TOGGLE_ROLES.includes(await roleOf(labelled)) || (await isOver(label, labelled));
  return isMeant ? labelled : null;
}

/** Unlike the × that empties one. */
async function fillsDropDown(part: Ref, parent: Ref): Promise<boolean> {
  if (controlTypeOf(await roleOf(parent)) !== 'ComboBox') return false;
  const [own, whole] = await Promise.all([part, parent].map(extentsOf));
  return holds(own!, centerOf(whole!));
}

/** What a button or a drop-down has opened may count as a part of it, but stands elsewhere. */
async function hasOpened(control: Ref, part: Ref): Promise<boolean> {
  if (!['Button', 'ComboBox'].includes(controlTypeOf(await roleOf(control)))) return false;
  const [own, other] = await Promise.all([control, part].map(extentsOf));
  return other!.height > 0 && !intersect(own!, other!);
}

/** Lists and tables that wait for clicks leave them to their entries and cells. */
const leavesClicks = async (ref: Ref, role: number) =>
  rolesOf('List').includes(role) || (await attributesOf(ref)).tag === 'table';

/** Of such a row, a click means one of the cells. Chromium tells a table of a single row as plain parts of the page. */
const isRowOfCells = async (ref: Ref, role: number) =>
  (role === ROLE.tableRow || (await attributesOf(ref)).tag === 'tr') && (await childCountOf(ref)) > 1;

/** An entry that can be selected. */
const isChoice = async (entry: Ref, role: number, states: States) =>
  hasState(states, STATE.selectable) && !(await isRowOfCells(entry, role));

/**
 * Chromium ties no label to a box that has a name of its own. Style sheets draw switches as empty labels right after
 * their boxes, and tools as labels with a picture, the number of their key and a hidden box.
 */
async function boxDrawnBy(label: Ref): Promise<Ref | null> {
  const text = (await shownBlocks(label)).join(' ');
  if (/\p{L}/u.test(text)) return null;
  const [within, another] = await controlsIn(label);
  const box = within || text ? within : await siblingOf(label, -1);
  return box && !another && TOGGLE_ROLES.includes(await roleOf(box)) ? box : null;
}

/** A picture in place of a box that stands elsewhere can say what a click does, where the box says how things are. */
async function saysMoreThanBox(label: Ref): Promise<boolean> {
  const [name, tooltip] = await Promise.all([nameOf(label), descriptionOf(label)]);
  if (!name && !tooltip) return false;
  const [texts, controls] = await Promise.all([shownBlocks(label), controlsIn(label)]);
  return texts.length + controls.length === 0;
}

/** Some pages let a caption lie in its field until something is written there. */
async function isOver(label: Ref, field: Ref): Promise<boolean> {
  const [above, below] = await Promise.all([label, field].map(extentsOf));
  return holds(below!, centerOf(above!)) || holds(above!, centerOf(below!));
}

/** Some pages show the value of a closed drop-down as an entry of a list in it, or of one that opens another list. */
async function closedListAround(entry: Ref): Promise<Ref | null> {
  const middle = centerOf(await extentsOf(entry));
  for await (const above of ancestorsOf(entry, HIGHEST_LIST)) {
    const type = controlTypeOf(await roleOf(above));
    const isDropDown = type === 'ComboBox' || (type === 'List' && (await isClosedList(above)));
    if (isDropDown) return holds(await extentsOf(above), middle) ? above : null;
  }
  return null;
}
