// Tells whether a text near a control of a web page is meant as its caption.

import type { PhysicalRect } from '../../types';
import { matching } from '../matching';
import { covers, intersect, union } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { withoutValue, wordsOf } from './names';
import {
  BOX_ROLES,
  BOX_TYPES,
  controlTypeOf,
  FIELD_ROLES,
  FIELD_TYPES,
  hasState,
  RELATION,
  ROLE,
  rolesOf,
  STATE,
} from './roles';
import { attributesOf, isWithin, opensPopup, parentOf, relatedTo, roleOf, statesOf } from './tree';
import { isBeside, isFarBefore, isNear, type Target, type Text } from './webCaptionPlace';
import { endsWithColon, isClose, isInForm, sizeBeside, TITLE_SIZE } from './webCloseText';
import { controlsIn, firstOfRoles } from './webControls';
import { isNamedByPage, mayShowHint } from './webHint';
import { elementAround, neighboursOf } from './webNeighbours';
import { isAfterFurtherCell } from './webRow';
import { isCell } from './webTable';
import { isUnseen, lookOf, shownBlocks } from './webText';

const CLEARLY_NEARER = 4;
/** Between two words. */
const WIDEST_BLANK = 6;
const HIGHEST_LINE = 3;
const HIGHEST_TOOL = 4;
/** More than one drop-down has for itself. */
const LEAST_TOOLS = 4;
/** A table, a chart, a row of pictures. */
const LOWEST_CONTENT = 150;
/** Between the controls of two lines. */
const SETTING_GAP = 50;
/** Of a caption that needs no others beside it. */
const MOST_WORDS = 3;
const ASKING = /[?？*]\s*$/;
/** Has news rather than a name: "Saved!", "Ada: see you", "Sunny, 24 °C". */
const TELLING = /!|: |\b\d+\b/;
/** Between the green and the blue of a red. */
const MOST_ORANGE = 60;

/** Whether the page can mean a text for this field, and not for another one. */
export async function isMeantFor(target: Target, text: Text, candidates: readonly Text[]): Promise<boolean> {
  const { ref, place: field, side } = target;
  // The title of a frame is about all that stands in it, and a list holds entries, such as what was chosen before.
  const [about, role] = await Promise.all([attributesOf(text.child), roleOf(text.child)]);
  if (about.tag === 'legend' || role === ROLE.list || about['xml-roles'] === 'option') return false;
  if (
    (side === 'label' && !(await isMeantAsLabel(text, target))) ||
    (await isOfAnother(text.child, ref)) ||
    (side !== 'after' && (await isAboutOther(text, target))) ||
    (await isTitleBefore(text, target)) ||
    (!isBeside(field, text.place) && (await isInToolbar(ref)))
  )
    return false;
  // Texts side by side that stand above one field are tabs, unlike the words of one phrase.
  const { x, y, width } = text.place;
  const isApart = ({ place }: Text) =>
    Math.max(place.x - x - width, x - place.x - place.width) > WIDEST_BLANK;
  return (
    side === 'after' ||
    isBeside(field, text.place) ||
    !candidates.some((other) => other.place.y === y && isApart(other))
  );
}

/**
 * A colon ends a label in the line of the field, but also what stands above it: "Ada wrote:". A name that was given to the
 * field itself is more certain than that.
 */
async function isMeantAsLabel(text: Text, target: Target): Promise<boolean> {
  const isTied = isBeside(target.place, text.place) ? isLabel : isTagged;
  return (await isTied(text.child)) || (!(await isNamedByPage(target.ref)) && isClose(text, target));
}

/**
 * Whether a text is the caption of a field before this one, as "Size" above [Width] and [Height], or of several boxes side by
 * side, or begins the row of a table with several fields.
 */
async function isOfSeveral({ child, place: text }: Text, { ref, place: field }: Target): Promise<boolean> {
  const type = controlTypeOf(await roleOf(ref));
  const isBox = BOX_TYPES.includes(type);
  const isOfRow = isBeside(field, text) && (await isCell(child));
  if (!isBox && !isOfRow && isBeside(field, text)) return false;
  const isBefore = (other: PhysicalRect) =>
    other.x + other.width <= field.x && other.x + other.width > text.x;
  const isNext = (other: PhysicalRect) => !intersect(field, other) && (isOfRow || isNear(field, other));
  // A list before a text says more about that: "Phone [+49] [    ]".
  const types = FIELD_TYPES.filter((other) => type === 'ComboBox' || other !== 'ComboBox');
  const roles = isBox ? BOX_ROLES : types.flatMap(rolesOf);
  const isOther = isBox || isOfRow ? isNext : isBefore;
  const fits = (other: PhysicalRect) => isBeside(field, other) && isOther(other);
  return (await firstOfRoles(await parentOf(child), roles, 1, fits)).length > 0;
}

const isAboutOther = async (text: Text, target: Target) =>
  (await isMessage(text.child)) || (await isOfSeveral(text, target)) || (await isAboutSite(text.child));

/** Beside the field in the head of a page stands the name of its site. */
const isAboutSite = async (text: Ref) =>
  (await elementAround(text, 'header', 'nav')) !== null && !(await isLabel(text));

/** What is wrong with a field stands below it in red letters. */
async function isMessage(text: Ref): Promise<boolean> {
  const [role, look] = await Promise.all([roleOf(text), lookOf(text)]);
  const [red = 0, green = 0, blue = 0] = (look['fg-color'] ?? '').split(',').map(Number);
  return role !== ROLE.label && red > 2 * Math.max(green, blue) && Math.abs(green - blue) < MOST_ORANGE;
}

/** A field in the line of a title searches, sorts or filters what follows, and so does a button that opens a list below it. */
async function isTitleBefore({ child, place }: Text, { ref, place: field, side }: Target): Promise<boolean> {
  if (side !== 'before') return false;
  const type = controlTypeOf(await roleOf(ref));
  const isButton = type === 'Button' && (await opensPopup(ref));
  if (!isButton && (!['ComboBox', 'Edit'].includes(type) || !isBeside(field, place))) return false;
  if (isFarBefore(field, place) && (await isAboveMore({ child, place }, field))) return true;
  const [role, size] = await Promise.all([roleOf(child), sizeBeside(child, ref)]);
  return size > TITLE_SIZE || (role === ROLE.heading && isButton);
}

const isTitle = async (text: Ref, field: Ref) =>
  (await roleOf(text)) === ROLE.heading || (await sizeBeside(text, field)) > TITLE_SIZE;

/** The caption above a text editor is not that of the first list in its toolbar. */
async function isInToolbar(ref: Ref): Promise<boolean> {
  if (controlTypeOf(await roleOf(ref)) !== 'ComboBox') return false;
  const [place, after] = await Promise.all([extentsOf(ref), neighboursOf(ref, 'after')]);
  const beside = after.filter((one) => isBeside(place, one.place));
  const roles = await Promise.all(beside.map(({ child }) => roleOf(child)));
  return roles.filter((role) => controlTypeOf(role) === 'Button').length >= LEAST_TOOLS;
}

/** Whether a line with a text and a control is the head of what follows it, unlike one of several settings. */
async function isAboveMore({ child, place }: Text, field: PhysicalRect): Promise<boolean> {
  const line = union(place, field);
  const end = line.y + line.height;
  let inner = child;
  for (let step = 0; step < HIGHEST_LINE; step++) {
    const outer = await parentOf(inner);
    const after = (await neighboursOf(inner, 'after')).find((one) => one.place.y >= end - 1);
    if (after) return after.place.height >= LOWEST_CONTENT && !(await isBelowSetting(outer, field));
    const { y, height } = await extentsOf(outer);
    // Browsers leave out drawings that say nothing.
    if (height > 2 * line.height) return step === 0 && y + height - end >= LOWEST_CONTENT;
    inner = outer;
  }
  return false;
}

/** Settings have their controls at the same edge, line by line. */
async function isBelowSetting(around: Ref, { x, y, width }: PhysicalRect): Promise<boolean> {
  const fits = (other: PhysicalRect) =>
    Math.abs(other.x + other.width - x - width) <= 1 &&
    other.y < y &&
    other.y + other.height > y - SETTING_GAP;
  const roles = [...FIELD_ROLES, ...BOX_ROLES];
  return (await firstOfRoles(around, roles, 1, fits)).length > 0;
}

/**
 * Whether a text belongs to what stands above it, not to the field: to another field that is nearer, or to texts that look
 * the same and are no farther away, such as the messages of a chat.
 */
export async function isOfAbove(
  texts: readonly Text[],
  { child, place }: Text,
  field: PhysicalRect,
): Promise<boolean> {
  if (isBeside(field, place)) return false;
  if (await isBeforeField(texts, place)) return true;
  if ((await roleOf(child)) === ROLE.label) return false;
  const gap = field.y - place.y - place.height;
  const riseOf = ({ place: { y, height } }: Text) => place.y - y - height;
  const above = texts.find(
    (text) => text.place.x === place.x && riseOf(text) >= -1 && riseOf(text) <= gap + 1,
  );
  if (!above) return false;
  const [control] = await controlsIn(above.child);
  if (!control) return (await roleOf(above.child)) !== ROLE.heading && (await looksLike(child, above.child));
  if (riseOf(above) + CLEARLY_NEARER <= gap) return true;
  const isHalfway = riseOf(above) < gap + CLEARLY_NEARER && FIELD_ROLES.includes(await roleOf(control));
  return isHalfway && (await explains(child, control, texts[texts.indexOf(above) + 1]?.child));
}

/** Whether a text below a field is none of the captions of the form, which look all the same and take the place of hints. */
async function explains(text: Ref, field: Ref, caption?: Ref): Promise<boolean> {
  if (!caption) return mayShowHint(field);
  return (await roleOf(caption)) !== ROLE.heading && !(await looksLike(text, caption, 'fg-color'));
}

async function looksLike(text: Ref, other: Ref, ...further: string[]): Promise<boolean> {
  const looks = await Promise.all([text, other].map((ref) => lookOf(ref)));
  return ['size', 'weight', ...further].every((part) => looks[0]![part] === looks[1]![part]);
}

/** What is short or asks for something can be a caption without others beside it. */
export const isPhrase = (text: string) =>
  (wordsOf(text).length <= MOST_WORDS && !TELLING.test(text)) || ASKING.test(text);

/**
 * Whether a text above the only field of its kind may be about anything: the page, a message, or what a drop-down
 * chooses from. Captions are short or ask for something, in letters as small as in the field, and in a form they all
 * stand at the same place.
 */
export async function isDoubtful(
  caption: string,
  text: Text,
  upper: Text | undefined,
  { ref, place: field, part }: Target,
): Promise<boolean> {
  const type = controlTypeOf(await roleOf(ref));
  if (!FIELD_TYPES.includes(type)) return false;
  if (isBeside(field, text.place))
    return upper !== undefined && ((await isFurtherCell(text, upper)) || (await isAfterFurtherCell(part)));
  const isSecond = type === 'ComboBox' && upper !== undefined && (await isLineAfter(text, upper));
  const own = type === 'Slider' ? withoutValue(caption) : caption;
  if (isPhrase(own) && !isSecond && !(await isTitle(text.child, ref))) return false;
  return !(await isLabel(text.child)) && !(await isInForm(ref));
}

/** The row of a table is about what stands in its first cell: "price | number | [    ]". */
async function isFurtherCell({ child, place }: Text, before: Text): Promise<boolean> {
  if (!isBeside(place, before.place) || !(await isCell(child))) return false;
  return (await shownBlocks(before.child)).some((text) => /\p{L}/u.test(text));
}

async function isLineAfter({ place }: Text, { child, place: { x, y, height } }: Text): Promise<boolean> {
  const isNext = x === place.x && Math.abs(place.y - y - height) <= 1;
  return isNext && (await roleOf(child)) !== ROLE.heading && (await controlsIn(child)).length === 0;
}

/** The caption of another field, to the right of it, can stand above this one. */
async function isBeforeField(texts: readonly Text[], caption: PhysicalRect): Promise<boolean> {
  const behind = texts.filter(
    ({ place }) => place.x >= caption.x + caption.width - 1 && isBeside(place, caption),
  );
  const controls = (await Promise.all(behind.map(({ child }) => controlsIn(child)))).flat();
  return (await Promise.all(controls.map(roleOf))).some((role) => FIELD_ROLES.includes(role));
}

export const isLabel = async (ref: Ref) => (await endsWithColon(ref)) || isTagged(ref);

/** Forms put labels into columns. */
export async function isTagged(ref: Ref): Promise<boolean> {
  if ((await roleOf(ref)) === ROLE.label) return true;
  const labels = await firstOfRoles(ref, [ROLE.label], 2);
  return labels.length === 1 && (await shownBlocks(ref)).length === 1;
}

/** Browsers take the first button in a label for what it labels. */
const isToolIn = async (label: Ref, control: Ref) =>
  controlTypeOf(await roleOf(control)) === 'Button' && isWithin(control, label, HIGHEST_TOOL);

/**
 * Whether a text is the label of another field, not of a group around this one. The label of a drop-down list may be
 * tied to one that does not show.
 */
export async function isOfAnother(text: Ref, field: Ref): Promise<boolean> {
  const labelled = (await relatedTo(text, RELATION.labelFor)).filter(([, path]) => path !== field[1]);
  const own = await extentsOf(field);
  const others = await matching(labelled, async (one) => {
    const [states, place, isTool] = await Promise.all([statesOf(one), extentsOf(one), isToolIn(text, one)]);
    return hasState(states, STATE.showing) && !isUnseen(place) && !covers(place, own) && !isTool;
  });
  return others.length > 0;
}
