// Captions that a program shows with a control without saying that they belong together.
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { centerOf, covers } from '../rects';
import { Budget } from './budget';
import { ask, type Ref, read } from './bus';
import { extentsOf, isShown } from './extents';
import { isShapeClass, nameInTooltip, tidy } from './names';
import { ownName } from './ownName';
import { pathTo } from './pointing';
import { controlTypeOf, isInteractive, ROLE, rolesOf } from './roles';
import { shownChildren } from './shownChildren';
import {
  attributesOf,
  childCountOf,
  descriptionOf,
  isLibreOffice,
  isNothing,
  nameOf,
  parentOf,
  roleOf,
} from './tree';
import { visibleControls } from './visibleControls';

/** How far above its field a caption may stand. */
const CAPTION_GAP = 30;
const SEARCH_MS = 500;
const LONGEST_TEXT = 60;
const MOST_WRAPPERS = 9;
/** A wrapper has room for a border and for the arrow of a drop-down list. */
const WRAPPER_ROOM = { width: 60, height: 12 };

/** The ancestors that hold little else than the control, the nearest first. */
async function wrappersOf(ref: Ref): Promise<Ref[]> {
  let [own, above] = await Promise.all([extentsOf(ref), parentOf(ref)]);
  const isToggle = (await roleOf(ref)) === ROLE.toggle;
  const wrappers: Ref[] = [];
  while (wrappers.length < MOST_WRAPPERS && !isNothing(above)) {
    const [role, { width, height }, next] = await Promise.all([
      roleOf(above),
      extentsOf(above).catch(() => ({ width: Infinity, height: Infinity })),
      parentOf(above),
    ]);
    if (controlTypeOf(role) === 'Window') break;
    const isComboBox = controlTypeOf(role) === 'ComboBox';
    // The arrow of a drop-down list belongs to the field beside it.
    const isArrow =
      own.width <= own.height * 1.2 && (isToggle || width <= own.width * 8) && (await hasField(above));
    const isWider = width > own.width + WRAPPER_ROOM.width && !isComboBox && !isArrow;
    if (isWider || height > own.height + WRAPPER_ROOM.height) break;
    if (isComboBox || isArrow) own = { ...own, width };
    wrappers.push(above);
    above = next;
  }
  return wrappers;
}

async function hasField(parent: Ref): Promise<boolean> {
  const children = await childrenInView(parent, new Budget(SEARCH_MS));
  return children.length <= 3 && (await Promise.all(children.map(roleOf))).includes(ROLE.text);
}

async function childrenInView(parent: Ref, budget: Budget): Promise<Ref[]> {
  return shownChildren(parent, await extentsOf(parent), false, budget);
}

type Search = (root: Ref, at: PhysicalPoint) => Promise<Ref[]>;

/** Takes a few calls, but may end in a pane that overlaps the right one. */
const byHitTest: Search = async (root, at) => {
  const path = await pathTo(root, at);
  const roles = await Promise.all(path.map(roleOf));
  return path.filter((_, index) => controlTypeOf(roles[index]!) === 'Group');
};

const byWalk: Search = (root, at) =>
  visibleControls(root, { roles: rolesOf('Group'), at, timeoutMs: SEARCH_MS });

/** LibreOffice's widgets do not name their toolbar item as an ancestor: it is found by its place. */
async function holdersOf(wrapper: Ref | undefined, search: Search): Promise<Ref[]> {
  if (!wrapper) return [];
  const [own, parent] = await Promise.all([extentsOf(wrapper), parentOf(wrapper)]);
  const groups = await search(parent, centerOf(own));
  const places = await Promise.all(groups.map(extentsOf));
  return groups.filter((_, index) => covers(own, places[index]!));
}

/** Composite controls carry their name on the outside, and their field and button have none. */
export async function wrapperName(ref: Ref): Promise<string> {
  const isOffice = await isLibreOffice(ref);
  const wrappers = await wrappersOf(ref);
  const nameOn = async (wrapper: Ref) => {
    const [role, name, tooltip] = await Promise.all([
      roleOf(wrapper),
      ownName(wrapper),
      descriptionOf(wrapper),
    ]);
    // Such a name is the control's value.
    const isValue =
      isInteractive(role) || (name !== '' && (await attributesOf(wrapper))['name-from'] === 'contents');
    return (isValue ? '' : name) || nameInTooltip(tooltip);
  };
  const firstName = async (refs: Ref[]) => (await Promise.all(refs.map(nameOn))).find(Boolean) ?? '';
  const holderName = async (search: Search) => firstName(await holdersOf(wrappers.at(-1), search));
  return (await firstName(wrappers)) || (isOffice && (await holderName(byHitTest))) || holderName(byWalk);
}

/** The box whose whole first row the control is, or that is a row which it begins: captions stand beside the box. */
async function boxBegunBy(ref: Ref): Promise<Ref[]> {
  const parent = await parentOf(ref);
  const [own, box] = await Promise.all([extentsOf(ref), extentsOf(parent).catch(() => null)]);
  const isFirst = box?.y === own.y && (box.width === own.width || box.x === own.x);
  return isFirst && (box.width === own.width || box.height === own.height) ? [parent] : [];
}

interface Caption {
  /** With its colon. */
  text: string;
  distance: number;
}

/** The texts in the parent of a control that may be its caption, the nearest first. */
async function captionsBeside(ref: Ref, isField: boolean, budget: Budget): Promise<Caption[]> {
  const [field, parent] = await Promise.all([extentsOf(ref), parentOf(ref)]);
  const captions = await budget.map(await childrenInView(parent, budget), async (sibling) => {
    const role = await roleOf(sibling);
    // In dialogs, a check box that turns a field on is that field's caption.
    const isSwitch = isField && controlTypeOf(role) === 'CheckBox';
    if ((role !== ROLE.label && role !== ROLE.static && !isSwitch) || !(await isShown(sibling))) return [];
    const place = await extentsOf(sibling);
    const distance = isSwitch && place.y + place.height <= field.y ? null : captionDistance(field, place);
    const text = distance === null ? '' : await nameOf(sibling);
    return distance !== null && /[\p{L}\p{N}]/u.test(text) ? [{ text, distance }] : [];
  });
  return captions.flat().sort((one, other) => one.distance - other.distance);
}

async function nearestCaption(ref: Ref): Promise<Caption | undefined> {
  const budget = new Budget(SEARCH_MS);
  const isField = ['Button', 'ComboBox', 'Edit', 'Slider', 'Spinner'].includes(
    controlTypeOf(await roleOf(ref)),
  );
  const wrapped = [ref, ...(await wrappersOf(ref))];
  for (const inner of [...wrapped, ...(await boxBegunBy(wrapped.at(-1)!))]) {
    const [nearest] = await captionsBeside(inner, isField, budget);
    if (nearest) return nearest;
  }
  return undefined;
}

/** Forms often just put a text beside the field, or above it. */
export async function captionBeside(ref: Ref): Promise<string> {
  return tidy((await nearestCaption(ref))?.text ?? '');
}

/** A caption beside a field that is one for sure: it ends with a colon, or the field's own name has its words. */
export async function statedCaption(ref: Ref): Promise<string> {
  const [name, caption] = await Promise.all([nameOf(ref), nearestCaption(ref)]);
  const text = tidy(caption?.text ?? '');
  const isStated = /:\s*$/.test(caption?.text ?? '') || name.toLowerCase().includes(text.toLowerCase());
  return isStated ? text : '';
}

/** What a placeholder of a slide shows, where that is one short paragraph. */
export async function textOfShape(ref: Ref): Promise<string> {
  if (!(await isLibreOffice(ref)) || !isShapeClass(await nameOf(ref))) return '';
  if ((await childCountOf(ref)) !== 1) return '';
  return tidy(await shortText(await ask<Ref>(ref, 'Accessible.GetChildAtIndex', 'i', 0)));
}

async function shortText(ref: Ref): Promise<string> {
  const length = await read<number>(ref, 'Text.CharacterCount');
  return length > LONGEST_TEXT ? '' : ask<string>(ref, 'Text.GetText', 'ii', 0, length);
}

/** Null for a text that cannot be the field's caption. One in the same line wins over one above. */
function captionDistance(field: PhysicalRect, text: PhysicalRect): number | null {
  const middle = text.y + text.height / 2;
  if (text.x + text.width <= field.x + 1 && middle >= field.y && middle <= field.y + field.height) {
    return field.x - text.x - text.width;
  }
  const gap = field.y - text.y - text.height;
  const above =
    gap >= 0 && gap <= CAPTION_GAP && text.x < field.x + field.width && text.x + text.width > field.x;
  return above ? gap + field.width : null;
}
