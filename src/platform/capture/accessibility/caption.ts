// Captions that a program shows with a control without saying that they belong together.
import type { PhysicalRect } from '../../types';
import { covers } from '../rects';
import { Budget } from './budget';
import type { Ref } from './bus';
import {
  CAPTIONED,
  captionDistance,
  captionsOf,
  endsScale,
  headOfColumn,
  isBehind,
  isInLine,
  leadsStack,
  type PlacedCaption,
  type PlacedControl,
  TEXT_SHAPE,
} from './captionPlace';
import { extentsOf, isShown } from './extents';
import { isMeasure, isPicked, isSentence, isSetting, tidy } from './names';
import { BOX_TYPES, controlTypeOf, FIELD_TYPES, hasState, RELATION, ROLE, STATE } from './roles';
import { childCountOf, childOf, nameOf, parentOf, relatedTo, roleOf, statesOf, windowOf } from './tree';
import { visibleControls } from './visibleControls';
import { lookOf } from './webText';
import { boxesBegunBy, childrenInView, isText, ROW_INDENT, wrappersOf } from './wrappers';

const SEARCH_MS = 500;
const DEEPEST_BOX = 3;
/** Than usual ones, as the letters of a heading are. */
const LARGER = 1.1;

const TYPED = ['Edit', 'Spinner'];

interface Caption extends PlacedCaption {
  ref: Ref;
  /** Above several fields, of which a hint tells more. */
  isTitle?: boolean;
}

const isEntry = (role: number) => controlTypeOf(role) === 'ListItem';
const isBox = (role: number) => ['Group', 'Pane'].includes(controlTypeOf(role)) || isEntry(role);

/** What a box begins with, and whether the box holds nothing else. Captions and tool buttons often have one each. */
export async function firstIn(ref: Ref): Promise<{ inner: Ref; role: number; isAlone: boolean }> {
  let [inner, isAlone] = [ref, true];
  for (let depth = 0; ; depth++) {
    const role = await roleOf(inner);
    const children = isBox(role) && depth < DEEPEST_BOX ? await childCountOf(inner) : 0;
    if (children === 0) return { inner, role, isAlone };
    const box = inner;
    const child = (index: number) => childOf(box, index);
    const first = await child(0);
    // An empty box indents what follows.
    const isIndented = children > 1 && isBox(await roleOf(first)) && (await childCountOf(first)) === 0;
    isAlone &&= children === (isIndented ? 2 : 1);
    inner = isIndented ? await child(1) : first;
  }
}

/** Unlike an explanation or how things are, such as "State: ready" or "All done!". */
const isCaptionText = (text: string) =>
  /^(?!.*: \p{L}|.*!\s*$).*\p{L}/su.test(text) && !isSentence(text) && !isMeasure(text) && !isSetting(text);

/** The control that needs a caption. */
interface Target {
  field: PhysicalRect;
  controlType: string;
  /** The kind of what holds it and its siblings. */
  around: string;
}

type PlacedText = Pick<Caption, 'ref' | 'place'>;

/** What a sibling of a control is for it: a part between the texts, a text, or one that may be its caption. */
interface Sibling {
  part?: PlacedControl;
  text?: PlacedText;
  caption?: Caption;
}

async function readSibling(sibling: Ref, target: Target): Promise<Sibling> {
  const { field, controlType, around } = target;
  const { inner, role, isAlone } = await firstIn(sibling);
  if (!(await isShown(inner))) {
    // Behind hidden parts, a box shows a field: LibreOffice keeps several kinds ready in one.
    const isField = inner !== sibling && (await isShown(sibling));
    return isField ? { part: { kind: 'Edit', place: await extentsOf(sibling) } } : {};
  }
  const kind = controlTypeOf(role);
  const place = await extentsOf(inner);
  // In dialogs, a check box or radio button that turns a field on is that field's caption.
  const isSwitch = CAPTIONED.includes(controlType) && inner === sibling && BOX_TYPES.includes(kind);
  const isPrompting = ['Button', 'ComboBox'].includes(kind) && (await asksForNext(inner));
  const part = { kind, place };
  if (!isSwitch && !(isAlone && (isPrompting || isText(role)))) return { part };
  const told: Sibling = isSwitch ? { part } : isText(role) ? { text: { ref: inner, place } } : {};
  // A tool button that stays pressed counts as a check box too.
  const isTool = isSwitch && (around === 'ToolBar' || place.width < TEXT_SHAPE * place.height);
  const distance = isTool ? null : captionDistance(field, place);
  if (distance === null && (isSwitch || !endsScale(controlType, field, place))) return told;
  const text = await nameOf(inner);
  if (distance === null) return isCaptionText(text) ? { ...told, part: { kind: 'Text', place } } : told;
  // GTK 3 tells what it lays out line by line as entries of a list, but those of other lists are no captions. Nor is
  // most of what can be switched on above a field, or before one that nobody types into, nor what is off, such as
  // "Default" before the font that somebody has chosen instead.
  const isAbove = place.y + place.height <= field.y;
  const isOff = isSwitch && !hasState(await statesOf(inner), STATE.checked);
  const mayBeOther =
    isOff || (isSwitch && (isAbove || !TYPED.includes(controlType))) || isEntry(await roleOf(sibling));
  const isOther = (mayBeOther && !/:\s*$/.test(text)) || (isPrompting && isAbove);
  const mayBe = around === 'StatusBar' || (isCaptionText(text) && !isOther);
  const caption = { ref: inner, text, distance, place, isInLine: isInLine(place, field) };
  return mayBe ? { ...told, caption } : told;
}

/** The texts in the parent of a control that may be its caption, the nearest first. */
async function captionsBeside(ref: Ref, controlType: string, budget: Budget): Promise<Caption[]> {
  const [field, parent, ownRole] = await Promise.all([extentsOf(ref), parentOf(ref), roleOf(ref)]);
  const around = controlTypeOf(await roleOf(parent));
  const siblings = (await childrenInView(parent, budget)).filter((sibling) => sibling[1] !== ref[1]);
  const target = { field, controlType, around };
  const read = await budget.map(siblings, (sibling) => readSibling(sibling, target));
  // Something may stand between that wasn't told in time.
  if (budget.left === 0) return [];
  const parts = read.flatMap(({ part }) => part ?? []);
  const texts = read.flatMap(({ text }) => text ?? []);
  // The field within a drop-down list stands for the whole.
  const ownKind = controlTypeOf(ownRole);
  const kind = FIELD_TYPES.includes(ownKind) ? ownKind : controlType;
  const captions = read.flatMap(({ caption }) => caption ?? []);
  const found: Caption[] = captionsOf({ kind, place: field }, captions, parts, around === 'ToolBar');
  const head = found.length === 0 ? headOfColumn(field, texts) : undefined;
  const text = head ? await nameOf(head.ref) : '';
  if (head && isCaptionText(text))
    found.push({ ...head, text, distance: field.y - head.place.y, isInLine: false });
  if (found[0] && !found[0].isInLine && (await isValue(found[0], texts))) return [];
  if (found[0] && !found[0].isInLine) found[0].isTitle = leadsStack(field, parts);
  // Most texts of a status bar tell how things are.
  return around === 'StatusBar' ? found.slice(0, 1).filter(({ text }) => /\p{L}.*:\s*$/u.test(text)) : found;
}

/** Behind its own caption, a text tells how things are: "State: Ready". */
async function isValue({ text, place }: Caption, texts: readonly PlacedText[]) {
  const before = texts.find((other) => isBehind(place, other.place));
  return before !== undefined && !/:\s*$/.test(text) && /:\s*$/.test(await nameOf(before.ref));
}

/** A list such as "To:" or a button "Line:" says what the field behind it is. Qt also names lists after their captions. */
const asksForNext = async (list: Ref) =>
  /:\s*$/.test(await nameOf(list)) && (await relatedTo(list, RELATION.labelledBy)).length === 0;

/** GTK 3 counts a switch as a button, and LibreOffice's drop-downs too, but tool buttons are not that wide. */
export async function isWideToggle(ref: Ref): Promise<boolean> {
  const [role, { width, height }] = await Promise.all([roleOf(ref), extentsOf(ref)]);
  return role === ROLE.toggle && width > TEXT_SHAPE * height;
}

async function nearestCaption(ref: Ref): Promise<Caption | undefined> {
  const budget = new Budget(SEARCH_MS);
  const controlType = (await isWideToggle(ref)) ? 'ComboBox' : controlTypeOf(await roleOf(ref));
  const wrapped = [ref, ...(await wrappersOf(ref))];
  for (const inner of [...wrapped, ...(await boxesBegunBy(wrapped.at(-1)!))]) {
    const [nearest] = await captionsBeside(inner, controlType, budget);
    if (!nearest) continue;
    // The title of a frame with several fields is the caption of none.
    const isOfFrame = !nearest.isInLine && (await nameOf(await parentOf(inner))) === nearest.text;
    const mayBeTitle = controlType === 'Button' || !nearest.isInLine;
    const isOther =
      isOfFrame || (mayBeTitle && (await isTitle(nearest.text, ref))) || (await isHeading(nearest, ref));
    return isOther ? undefined : nearest;
  }
  const first = (await sharesCaption(ref)) && (await firstBeside(wrapped.at(-1)!, await roleOf(ref)));
  return first && (await sharesCaption(first)) ? nearestCaption(first) : undefined;
}

/** One caption stands before a row of numbers, such as columns and rows, of pictures to choose from, or a date and a time. */
async function sharesCaption(ref: Ref): Promise<boolean> {
  const [role, name] = await Promise.all([roleOf(ref), nameOf(ref)]);
  return role === ROLE.spinButton || isPicked(name) || (role === ROLE.toggle && name === '');
}

async function firstBeside(control: Ref, role: number): Promise<Ref | undefined> {
  const row = await parentOf(control);
  const [own, { x: start }] = await Promise.all([extentsOf(control), extentsOf(row)]);
  const [first] = await visibleControls(row, {
    roles: [role, ROLE.pushButton],
    fits: (place) => isInLine(place, own) && place.x < own.x && place.x <= start + ROW_INDENT,
    limit: 1,
    timeoutMs: SEARCH_MS,
  });
  return first;
}

/** Programs that draw their own title bars put buttons beside the title, and messages show theirs above all else. */
async function isTitle(text: string, control: Ref): Promise<boolean> {
  const window = await windowOf(control);
  return window !== null && (await nameOf(window)) === text;
}

/** Whether a text above a field has larger letters, so that it tells about the whole page. */
async function isHeading({ ref, isInLine }: Caption, field: Ref): Promise<boolean> {
  if (isInLine) return false;
  const look = await lookOf(ref);
  return letterSize(look) > LARGER * letterSize({ ...look, scale: '1', ...(await lookOf(field)) });
}

const letterSize = ({ size = '', scale = '1' }: Record<string, string>) =>
  Number.parseFloat(size) * Number.parseFloat(scale);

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

/** Surer than a hint in the field, which may be an example. */
export async function captionInLine(_ref: Ref, nearest: Nearest): Promise<string> {
  const caption = await nearest();
  return caption?.isInLine ? tidy(caption.text) : '';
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
