// Captions that a program shows with a control without saying that they belong together.
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { centerOf, covers } from '../rects';
import { Budget } from './budget';
import { ask, type Ref, read } from './bus';
import {
  CAPTION_GAP,
  captionDistance,
  captionsOf,
  isInLine,
  OVERLAP,
  type PlacedCaption,
  type PlacedControl,
} from './captionPlace';
import { extentsOf, isShown } from './extents';
import { isMeasure, isSentence, isShapeClass, nameInTooltip, phraseInTooltip, tidy } from './names';
import { ownName } from './ownName';
import { PADDING, pathTo } from './pointing';
import {
  BOX_ROLES,
  controlTypeOf,
  FIELD_ROLES,
  FIELD_TYPES,
  isInteractive,
  RELATION,
  ROLE,
  rolesOf,
} from './roles';
import { shownChildren } from './shownChildren';
import {
  attributesOf,
  childCountOf,
  childrenOf,
  descriptionOf,
  isGtk4,
  isLibreOffice,
  isNothing,
  nameOf,
  parentOf,
  relatedTo,
  roleOf,
  toolkitOf,
  windowOf,
} from './tree';
import { visibleControls } from './visibleControls';

const SEARCH_MS = 500;
const LONGEST_TEXT = 60;
const MOST_WRAPPERS = 9;
const DEEPEST_BOX = 3;
const MOST_IN_ROW = 4;
const BEHIND_BOX = 14;
/** How far above a field its frame may be. */
const FRAME_ABOVE = 5;
/** Controls of one row may differ by this much. */
const UNEVEN = 1;
/** How much wider than high a control is that shows a text in one line. */
const TEXT_SHAPE = 1.5;
/** How much higher than wide a slider is that goes up and down. */
const UPRIGHT_SHAPE = 2;
/** A wrapper has room for a border and for the arrow of a drop-down list. */
const WRAPPER_ROOM = { width: 60, height: 12 };

/** The ancestors that hold little else than the control, the nearest first. */
async function wrappersOf(ref: Ref): Promise<Ref[]> {
  let [own, above] = await Promise.all([extentsOf(ref), parentOf(ref)]);
  const isToggle = (await roleOf(ref)) === ROLE.toggle;
  const gtk4 = await isGtk4(ref);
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

async function childrenInView(parent: Ref, budget: Budget): Promise<Ref[]> {
  return shownChildren(parent, await extentsOf(parent), false, budget);
}

const CAPTIONED = ['Button', ...FIELD_TYPES];
const FRAMES = ['CheckBox', 'Group'];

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
    const [role, name] = await Promise.all([roleOf(wrapper), ownName(wrapper)]);
    // Such a name is the control's value.
    const isValue =
      isInteractive(role) ||
      // People see a toolbar's name only when they take it off.
      (controlTypeOf(role) === 'ToolBar' && !isOffice) ||
      (name !== '' && (await attributesOf(wrapper))['name-from'] === 'contents');
    return (isValue ? '' : name) || (isOffice ? nameInTooltip(await descriptionOf(wrapper)) : '');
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

/** For a control that nothing else names. GTK 3 tells the value drawn beside a slider as its description. */
export async function phraseAround(ref: Ref): Promise<string> {
  const told = await Promise.all([ref, ...(await wrappersOf(ref))].map(descriptionOf));
  return told.map((text) => (isMeasure(text) ? '' : phraseInTooltip(text))).find(Boolean) ?? '';
}

/** That of a row which holds nothing but texts besides the control, such as "of 12". */
async function tooltipWithTexts(ref: Ref): Promise<string> {
  const row = await parentOf(ref);
  const tooltip = nameInTooltip(await descriptionOf(row));
  if (!tooltip || (await childCountOf(row)) > MOST_IN_ROW) return '';
  const [own, { height }, children] = await Promise.all([extentsOf(ref), extentsOf(row), childrenOf(row)]);
  const others = await Promise.all(children.filter((child) => child[1] !== ref[1]).map(roleOf));
  return height <= own.height + WRAPPER_ROOM.height && others.every(isText) ? tooltip : '';
}

/**
 * The box whose whole first row the control is, or that is a row which it begins, and those around it that hold nothing
 * else: captions stand beside them.
 */
async function boxesBegunBy(ref: Ref): Promise<Ref[]> {
  let [own, above] = await Promise.all([extentsOf(ref), parentOf(ref)]);
  const padding = (await isGtk4(ref)) ? PADDING : UNEVEN;
  const isSame = (one: number, other: number, spare = padding) => Math.abs(one - other) <= spare;
  const boxes: Ref[] = [];
  while (boxes.length < DEEPEST_BOX) {
    const box = await extentsOf(above).catch(() => null);
    if (!box || !isSame(box.y, own.y)) break;
    const isSameWidth = isSame(box.width, own.width, 2 * padding);
    if (!isSame(box.x, own.x) && !isSameWidth) break;
    const sameSides = Number(isSameWidth) + Number(isSame(box.height, own.height, 2 * padding));
    if (sameSides < (boxes.length === 0 ? 1 : 2)) break;
    boxes.push(above);
    [own, above] = [box, await parentOf(above)];
  }
  return boxes;
}

interface Caption extends PlacedCaption {
  ref: Ref;
}

const isEntry = (role: number) => controlTypeOf(role) === 'ListItem';
const isBox = (role: number) => ['Group', 'Pane'].includes(controlTypeOf(role)) || isEntry(role);
const isText = (role: number) => role === ROLE.label || role === ROLE.static;

/** What a box begins with, and whether the box holds nothing else. Captions and tool buttons often have one each. */
async function firstIn(ref: Ref): Promise<{ inner: Ref; role: number; isAlone: boolean }> {
  let [inner, isAlone] = [ref, true];
  for (let depth = 0; ; depth++) {
    const role = await roleOf(inner);
    const children = isBox(role) && depth < DEEPEST_BOX ? await childCountOf(inner) : 0;
    if (children === 0) return { inner, role, isAlone };
    const box = inner;
    const child = (index: number) => ask<Ref>(box, 'Accessible.GetChildAtIndex', 'i', index);
    const first = await child(0);
    // An empty box indents what follows.
    const isIndented = children > 1 && isBox(await roleOf(first)) && (await childCountOf(first)) === 0;
    isAlone &&= children === (isIndented ? 2 : 1);
    inner = isIndented ? await child(1) : first;
  }
}

/** The texts in the parent of a control that may be its caption, the nearest first. */
async function captionsBeside(ref: Ref, controlType: string, budget: Budget): Promise<Caption[]> {
  const [field, parent, ownRole] = await Promise.all([extentsOf(ref), parentOf(ref), roleOf(ref)]);
  const siblings = (await childrenInView(parent, budget)).filter((sibling) => sibling[1] !== ref[1]);
  const around = controlTypeOf(await roleOf(parent));
  const inStatusBar = around === 'StatusBar';
  const others: PlacedControl[] = [];
  const captions = await budget.map(siblings, async (sibling) => {
    const { inner, role, isAlone } = await firstIn(sibling);
    const kind = controlTypeOf(role);
    // In dialogs, a check box or radio button that turns a field on is that field's caption.
    const isSwitch =
      CAPTIONED.includes(controlType) && inner === sibling && ['CheckBox', 'RadioButton'].includes(kind);
    const isPrompting = kind === 'ComboBox' && (await asksForNext(inner));
    const isCaption = isSwitch || (isAlone && (isPrompting || isText(role)));
    if ((!isCaption && !CAPTIONED.includes(kind)) || !(await isShown(inner))) return [];
    const place = await extentsOf(inner);
    if (!isCaption) {
      others.push({ kind, place });
      return [];
    }
    // A tool button that stays pressed counts as a check box too.
    const isTool = isSwitch && (around === 'ToolBar' || place.width < TEXT_SHAPE * place.height);
    const distance = isTool ? null : captionDistance(field, place);
    const text = distance === null ? '' : await nameOf(inner);
    // GTK 3 tells what it lays out line by line as entries of a list, but those of other lists are no captions. Nor is
    // most of what can be switched on above a field.
    const isAbove = place.y + place.height <= field.y;
    const mayBeOther = (isSwitch && isAbove) || isEntry(await roleOf(sibling));
    const isOther = (mayBeOther && !/:\s*$/.test(text)) || (isPrompting && isAbove);
    const mayBe = inStatusBar || (/\p{L}/u.test(text) && !isSentence(text) && !isMeasure(text) && !isOther);
    return distance !== null && mayBe
      ? [{ ref: inner, text, distance, place, isInLine: isInLine(place, field) }]
      : [];
  });
  // The field within a drop-down list stands for the whole.
  const ownKind = controlTypeOf(ownRole);
  const kind = FIELD_TYPES.includes(ownKind) ? ownKind : controlType;
  const found = captionsOf({ kind, place: field }, captions.flat(), others);
  // Most texts of a status bar tell how things are.
  return inStatusBar ? found.slice(0, 1).filter(({ text }) => /\p{L}.*:\s*$/u.test(text)) : found;
}

/** A list such as "To:" says what the field behind it is. Qt also names lists after their captions. */
const asksForNext = async (list: Ref) =>
  /:\s*$/.test(await nameOf(list)) && (await relatedTo(list, RELATION.labelledBy)).length === 0;

async function nearestCaption(ref: Ref): Promise<Caption | undefined> {
  const budget = new Budget(SEARCH_MS);
  const controlType = controlTypeOf(await roleOf(ref));
  const wrapped = [ref, ...(await wrappersOf(ref))];
  for (const inner of [...wrapped, ...(await boxesBegunBy(wrapped.at(-1)!))]) {
    const [nearest] = await captionsBeside(inner, controlType, budget);
    if (nearest) return controlType === 'Button' && (await isTitle(nearest.text, ref)) ? undefined : nearest;
  }
  return undefined;
}

/** Programs that draw their own title bars put buttons beside the title. */
async function isTitle(text: string, control: Ref): Promise<boolean> {
  const window = await windowOf(control);
  return window !== null && (await nameOf(window)) === text;
}

export type Nearest = () => Promise<Caption | undefined>;

/** Looks only once, however often it is asked. */
export function nearestTo(ref: Ref): Nearest {
  let found: Promise<Caption | undefined> | null = null;
  return () => {
    found ??= nearestCaption(ref);
    return found;
  };
}

/** Forms often just put a text beside the field, or above it. */
export async function captionBeside(ref: Ref, nearest: Nearest = nearestTo(ref)): Promise<string> {
  return tidy((await nearest())?.text ?? '');
}

/** Some boxes to tick are told without the text behind them. */
export async function textBehindBox(ref: Ref): Promise<string> {
  if (!['CheckBox', 'RadioButton'].includes(controlTypeOf(await roleOf(ref)))) return '';
  const own = await extentsOf(ref);
  const budget = new Budget(SEARCH_MS);
  let above = ref;
  for (let step = 0; step < DEEPEST_BOX; step++) {
    above = await parentOf(above);
    const texts = await budget.map(await childrenInView(above, budget), async (child) => {
      const { inner, role } = await firstIn(child);
      if (!isText(role) || !(await isShown(inner))) return [];
      const place = await extentsOf(inner);
      const gap = place.x - own.x - own.width;
      return isInLine(place, own) && gap >= 0 && gap <= BEHIND_BOX ? [tidy(await nameOf(inner))] : [];
    });
    const [text] = texts.flat();
    if (text) return text;
  }
  return '';
}

/**
 * Some programs put a field before its caption, as they do a check box. Short texts behind fields are units, and so is
 * "MB per file".
 */
export async function textBehindField(ref: Ref, nearest: Nearest): Promise<string> {
  const row = await parentOf(ref);
  if ((await toolkitOf(ref)) !== 'gtk' || (await childCountOf(row)) !== 2) return '';
  const text = (await childrenOf(row)).find((child) => child[1] !== ref[1]);
  if (!text || (await roleOf(text)) !== ROLE.label || !(await isShown(text))) return '';
  const [name, own, place] = await Promise.all([nameOf(text), extentsOf(ref), extentsOf(text)]);
  const gap = place.x - own.x - own.width;
  const isBehind = isInLine(place, own) && gap >= 0 && gap <= BEHIND_BOX;
  if (!isBehind || !/^\p{Lu}\p{Ll}.*\s\p{L}/u.test(name) || isSentence(name)) return '';
  const caption = await nearest();
  return caption?.isInLine || /:\s*$/.test(caption?.text ?? '') ? '' : tidy(name);
}

/** A text stands under its button where that is a mere picture, and under an upright slider. */
export async function textBeneath(ref: Ref): Promise<string> {
  const [role, own, parent] = await Promise.all([roleOf(ref), extentsOf(ref), parentOf(ref)]);
  const kind = controlTypeOf(role);
  const isSlider = kind === 'Slider' && own.height > UPRIGHT_SHAPE * own.width;
  if (!isSlider && (FIELD_TYPES.includes(kind) || (await childCountOf(parent)) !== 2)) return '';
  const texts = await visibleControls(parent, {
    roles: [ROLE.label, ROLE.static],
    fits: (place) => isBeneath(place, own),
    timeoutMs: SEARCH_MS,
  });
  // An equalizer's slider is named after its frequency, but most other numbers are values.
  const isValue = (name: string) => isSlider && isMeasure(name) && !/hz$/i.test(name);
  const names = await Promise.all(texts.map(nameOf));
  return tidy(names.find((name) => !isValue(name) && !isSentence(name)) ?? '');
}

function isBeneath(text: PhysicalRect, picture: PhysicalRect): boolean {
  const gap = text.y - picture.y - picture.height;
  const isCentred = Math.abs(centerOf(text).x - centerOf(picture).x) <= OVERLAP;
  return isCentred && gap >= -OVERLAP && gap <= CAPTION_GAP;
}

/** Surer than a hint in the field, which may be an example. */
export async function captionInLine(_ref: Ref, nearest: Nearest): Promise<string> {
  const caption = await nearest();
  return caption?.isInLine ? tidy(caption.text) : '';
}

/** The title of a frame that begins with this field and has no other line of fields. */
export async function frameTitle(ref: Ref): Promise<string> {
  let above = ref;
  for (let step = 0; step < FRAME_ABOVE; step++) {
    above = await parentOf(above);
    const kind = controlTypeOf(await roleOf(above));
    if (kind === 'Window') return '';
    const title = FRAMES.includes(kind) ? await ownName(above) : '';
    if (title) return (await isFirstIn(above, title, ref)) ? title : '';
  }
  return '';
}

async function isFirstIn(frame: Ref, title: string, ref: Ref): Promise<boolean> {
  const isDropDown = ({ width, height }: PhysicalRect) => width > TEXT_SHAPE * height;
  const own = await extentsOf(ref);
  const isAbove = ({ y, height }: PhysicalRect) => y + height <= own.y;
  const fields = await Promise.all([
    visibleControls(frame, { roles: FIELD_ROLES, timeoutMs: SEARCH_MS }),
    visibleControls(frame, { roles: BOX_ROLES, fits: isAbove, timeoutMs: SEARCH_MS }),
    // LibreOffice's drop-downs are told as buttons that stay pressed.
    visibleControls(frame, { roles: [ROLE.toggle], fits: isDropDown, timeoutMs: SEARCH_MS }),
  ]);
  const places = await Promise.all(fields.flat().map(extentsOf));
  const isBehind = (place: PhysicalRect) => isInLine(place, own) && place.x > own.x;
  if (!places.every((place) => covers(place, own) || covers(own, place) || isBehind(place))) return false;
  // The title of several fields says less than a hint in one of them.
  if (places.some(isBehind) && (await descriptionOf(ref))) return false;
  // GTK programs also name panes for themselves.
  if ((await toolkitOf(frame)) === 'Qt') return true;
  const texts = await visibleControls(frame, { roles: [ROLE.label], timeoutMs: SEARCH_MS });
  return (await Promise.all(texts.map(nameOf))).some((text) => tidy(text) === title);
}

/** A caption beside a field that is one for sure: it ends with a colon, or the field's own name has its words. */
export async function statedCaption(ref: Ref, nearest: Nearest = nearestTo(ref)): Promise<string> {
  const [name, caption] = await Promise.all([nameOf(ref), nearest()]);
  const text = tidy(caption?.text ?? '');
  const isStated = /:\s*$/.test(caption?.text ?? '') || name.toLowerCase().includes(text.toLowerCase());
  return caption && isStated && !(await isTiedToOther(caption.ref, ref)) ? text : '';
}

/** Behind a field with its caption, others may follow that have names of their own. */
async function isTiedToOther(label: Ref, field: Ref): Promise<boolean> {
  const [own, tied] = await Promise.all([extentsOf(field), relatedTo(label, RELATION.labelFor)]);
  const places = await Promise.all(tied.map(extentsOf));
  return places.length > 0 && !places.some((place) => covers(place, own) || covers(own, place));
}

/** What a placeholder of a slide shows, where that is one short paragraph. */
export async function textOfShape(ref: Ref): Promise<string> {
  if (!(await isLibreOffice(ref)) || !isShapeClass(await nameOf(ref))) return '';
  if ((await childCountOf(ref)) !== 1) return '';
  return tidy(await shortText(await ask<Ref>(ref, 'Accessible.GetChildAtIndex', 'i', 0)));
}

export async function shortText(ref: Ref): Promise<string> {
  const length = await read<number>(ref, 'Text.CharacterCount');
  return length > LONGEST_TEXT ? '' : ask<string>(ref, 'Text.GetText', 'ii', 0, length);
}
