// What surrounds a control and little else: composite controls tell their name there.

import type { PhysicalPoint } from '../../types';
import { matching } from '../matching';
import { centerOf, covers } from '../rects';
import { Budget } from './budget';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { isMeasure, nameInTooltip, phraseInTooltip, withoutRemark } from './names';
import { ownName } from './ownName';
import { PADDING, pathTo } from './pointing';
import { controlTypeOf, isInteractive, RELATION, ROLE, rolesOf } from './roles';
import { shownChildren } from './shownChildren';
import { labelledBy } from './statedLabel';
import {
  attributesOf,
  childCountOf,
  childrenOf,
  descriptionOf,
  isGtk4,
  isLibreOffice,
  isNothing,
  ofRoles,
  parentOf,
  relatedTo,
  roleOf,
} from './tree';
import { visibleControls } from './visibleControls';

const SEARCH_MS = 500;
const MOST_WRAPPERS = 9;
const DEEPEST_BOX = 3;
const MOST_IN_ROW = 4;
/** What is higher may be the document in a tab. */
const HIGHEST_CONTROL = 100;
/** Controls of one row may differ by this much. */
const UNEVEN = 1;
/** The most before the first control of a row that is set in a little. */
export const ROW_INDENT = 16;
/** What is lower holds nothing. */
const LOWEST_LINE = 8;
/** A wrapper has room for a border and for the arrow of a drop-down list. */
const WRAPPER_ROOM = { width: 60, height: 12 };

export const isText = (role: number) => role === ROLE.label || role === ROLE.static;

/** The ancestors that hold little else than the control, the nearest first. */
export async function wrappersOf(ref: Ref): Promise<Ref[]> {
  let [own, above] = await Promise.all([extentsOf(ref), parentOf(ref)]);
  const ownRole = await roleOf(ref);
  const isToggle = ownRole === ROLE.toggle;
  const gtk4 = await isGtk4(ref);
  const wrappers: Ref[] = [];
  while (wrappers.length < MOST_WRAPPERS && !isNothing(above)) {
    const [role, { width, height }, next] = await Promise.all([
      roleOf(above),
      extentsOf(above).catch(() => ({ width: Infinity, height: Infinity })),
      parentOf(above),
    ]);
    // A button in a text field does something else, such as clear it.
    const isInField = controlTypeOf(role) === 'Edit' && controlTypeOf(ownRole) === 'Button';
    if (isInField || controlTypeOf(role) === 'Window') break;
    const isComboBox = controlTypeOf(role) === 'ComboBox';
    // The arrow of a drop-down list belongs to the field beside it.
    const isArrow =
      own.width <= own.height * 1.2 && (isToggle || width <= own.width * 8) && (await hasField(above));
    const isAlone = (await childCountOf(above)) === 1;
    const isWider = width > own.width + WRAPPER_ROOM.width && !isComboBox && !isArrow && !isAlone;
    const padding = gtk4 && height > own.height && isAlone ? 2 * PADDING : 0;
    if (isWider || height > own.height + WRAPPER_ROOM.height + padding) break;
    if (isComboBox || isArrow) own = { ...own, width };
    wrappers.push(above);
    above = next;
  }
  return wrappers;
}

export async function hasField(parent: Ref): Promise<boolean> {
  const children = await childrenInView(parent, new Budget(SEARCH_MS));
  return children.length <= 3 && (await Promise.all(children.map(roleOf))).includes(ROLE.text);
}

export async function childrenInView(parent: Ref, budget: Budget): Promise<Ref[]> {
  return shownChildren(parent, await extentsOf(parent), false, budget);
}

type Search = (root: Ref, at: PhysicalPoint) => Promise<Ref[]>;

/** Takes a few calls, but may end in a pane that overlaps the right one. */
const byHitTest: Search = async (root, at) => ofRoles(await pathTo(root, at), rolesOf('Group'));

const byWalk: Search = (root, at) =>
  visibleControls(root, { roles: rolesOf('Group'), at, timeoutMs: SEARCH_MS });

/** LibreOffice's widgets do not name their toolbar item as an ancestor: it is found by its place. */
async function holdersOf(wrapper: Ref | undefined, search: Search): Promise<Ref[]> {
  if (!wrapper) return [];
  const [own, parent] = await Promise.all([extentsOf(wrapper), parentOf(wrapper)]);
  return matching(await search(parent, centerOf(own)), async (group) => covers(own, await extentsOf(group)));
}

/** Composite controls carry their name on the outside, and their field and button have none. */
export async function wrapperName(ref: Ref): Promise<string> {
  const isOffice = await isLibreOffice(ref);
  const wrappers = await wrappersOf(ref);
  const mayFillPage = (await isGtk4(ref)) && (await extentsOf(ref)).height > HIGHEST_CONTROL;
  const nameOn = async (wrapper: Ref) => {
    const [role, name] = await Promise.all([roleOf(wrapper), ownName(wrapper)]);
    // Such a name is the control's value.
    const isValue =
      isInteractive(role) ||
      // Documents may be called after their first line.
      (role === ROLE.panel && mayFillPage) ||
      // People see a toolbar's name only when they take it off.
      (controlTypeOf(role) === 'ToolBar' && !isOffice) ||
      (name !== '' && (await attributesOf(wrapper))['name-from'] === 'contents');
    // Its tooltips add what is chosen: "Font Color (Red)".
    const tooltip = isOffice ? withoutRemark(nameInTooltip(await descriptionOf(wrapper))) : '';
    return (isValue ? '' : name) || tooltip;
  };
  const firstName = async (refs: Ref[]) => (await Promise.all(refs.map(nameOn))).find(Boolean) ?? '';
  const holderName = async (search: Search) => firstName(await holdersOf(wrappers.at(-1), search));
  return (await firstName(wrappers)) || (isOffice && (await holderName(byHitTest))) || holderName(byWalk);
}

export async function wrapperTooltip(ref: Ref): Promise<string> {
  const wrappers = await wrappersOf(ref);
  const tooltips = await Promise.all(wrappers.map(descriptionOf));
  return tooltips.map(nameInTooltip).find(Boolean) ?? tooltipWithTexts(wrappers.at(-1) ?? ref);
}

/** Some programs tie one caption to a whole row of fields. */
export async function labelOfRow(ref: Ref): Promise<string> {
  const row = await parentOf((await wrappersOf(ref)).at(-1) ?? ref);
  const [own, { height }, [label]] = await Promise.all([
    extentsOf(ref),
    extentsOf(row),
    relatedTo(row, RELATION.labelledBy),
  ]);
  const isRow = height <= own.height + WRAPPER_ROOM.height;
  // Qt also counts the frame around it.
  return isRow && label && (await roleOf(label)) === ROLE.label ? labelledBy(row) : '';
}

/** For a control that nothing else names. GTK 3 tells the value drawn beside a slider as its description. */
export async function phraseAround(ref: Ref): Promise<string> {
  const told = await Promise.all([ref, ...(await wrappersOf(ref))].map(descriptionOf));
  return told.map((text) => (isMeasure(text) ? '' : phraseInTooltip(text))).find(Boolean) ?? '';
}

/** That of a row which holds nothing but texts besides the control, such as "of 12". */
async function tooltipWithTexts(ref: Ref): Promise<string> {
  const row = await parentOf(ref);
  const tooltip = nameInTooltip(await descriptionOf(row));
  if (!tooltip) return '';
  const [own, { height }] = await Promise.all([extentsOf(ref), extentsOf(row)]);
  return height <= own.height + WRAPPER_ROOM.height && (await hasOnlyTextsBeside(ref)) ? tooltip : '';
}

async function hasOnlyTextsBeside(ref: Ref): Promise<boolean> {
  const row = await parentOf(ref);
  if ((await childCountOf(row)) > MOST_IN_ROW) return false;
  const others = (await childrenOf(row)).filter((child) => child[1] !== ref[1]);
  return (await Promise.all(others.map(roleOf))).every(isText);
}

/**
 * The box whose whole first row the control is, that is a row which it begins, or that holds only texts besides, such as
 * a remark below it, and those around it that hold nothing else: captions stand beside them.
 */
export async function boxesBegunBy(ref: Ref): Promise<Ref[]> {
  let [own, above] = await Promise.all([extentsOf(ref), parentOf(ref)]);
  const padding = (await isGtk4(ref)) ? PADDING : UNEVEN;
  const isSame = (one: number, other: number, spare = padding) => Math.abs(one - other) <= spare;
  const boxes: Ref[] = [];
  while (boxes.length < DEEPEST_BOX) {
    const box = await extentsOf(above).catch(() => null);
    const isCentred = box !== null && isSame(centerOf(box).y, centerOf(own).y);
    if (!box || !(isCentred || isSame(box.y, own.y))) break;
    const isSameWidth = isSame(box.width, own.width, 2 * padding);
    if (!isSame(box.x, own.x, Math.max(padding, ROW_INDENT)) && !isSameWidth) break;
    const isSameHeight = isSame(box.height, own.height, Math.max(LOWEST_LINE, 2 * padding));
    const sameSides = Number(isSameWidth) + Number(isSameHeight);
    const isEnough = boxes.length > 0 ? sameSides === 2 : sameSides > 0 || (await hasOnlyTextsBeside(ref));
    if (!isEnough) break;
    boxes.push(above);
    [own, above] = [box, await parentOf(above)];
  }
  return boxes;
}
