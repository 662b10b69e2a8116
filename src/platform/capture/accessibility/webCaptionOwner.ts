// Tells whether a text near a control of a web page is meant as its caption.
import type { PhysicalRect } from '../../types';
import { covers } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { controlTypeOf, FIELD_ROLES, hasState, RELATION, ROLE, STATE } from './roles';
import { nameOf, opensPopup, relatedTo, roleOf, statesOf } from './tree';
import { visibleControls } from './visibleControls';
import { isBeside, type Side, type Text } from './webCaptionPlace';
import { controlsIn } from './webControls';
import { isUnseen, lookOf, ownText, shownBlocks } from './webText';

const SEARCH_MS = 200;
export const LINE_GAP = 10;
/** Of a field in its frame. */
const WIDEST_INDENT = 24;
const NO_LABELS: readonly number[] = [ROLE.heading, ROLE.list];
/** How much larger than those in the field the letters of a title are. */
const TITLE_SIZE = 1.25;
const CLEARLY_NEARER = 4;
/** Such a field is known by its hint, and what stands above it is searched. */
const SEARCHING = /search|filter|find/i;
/** Ends what the page means as a caption, tied to its field or not. */
export const COLON = /\p{L}.*:\s*$/u;

/** The field that needs a caption, with the tools of a text editor. */
export interface Target {
  ref: Ref;
  place: PhysicalRect;
  side: Side;
  /** What stands beside the texts asked about: the field, or a part of the page around it. */
  part: Ref;
}

/** Whether the page can mean a text for this field, and not for another one. */
export async function isMeantFor(
  target: Target,
  text: Text,
  candidates: readonly Text[],
  shown: readonly Text[],
): Promise<boolean> {
  const { ref, place: field, side } = target;
  const isMeant =
    side !== 'label' ||
    (await isLabel(text.child)) ||
    ((await isOnTop(text, target)) && !(await isForSeveral(target, shown)));
  if (!isMeant || (await isOfAnother(text.child, ref)) || (await isTitleBefore(text, target))) return false;
  // Labels side by side that stand above one field are tabs.
  const isBesideAnother = candidates.some((one) => one !== text && one.place.y === text.place.y);
  return side !== 'label' || isBeside(field, text.place) || !isBesideAnother;
}

/** A drop-down in the line of a title sorts or filters what follows, and so does a button that opens a list below it. */
async function isTitleBefore({ child, place }: Text, { ref, place: field, side }: Target): Promise<boolean> {
  if (side !== 'before') return false;
  const type = controlTypeOf(await roleOf(ref));
  const isButton = type === 'Button' && (await opensPopup(ref));
  if (!isButton && (type !== 'ComboBox' || !isBeside(field, place))) return false;
  const [role, size] = await Promise.all([roleOf(child), sizeBeside(child, ref)]);
  // Firefox doesn't tell the letters of drop-downs.
  return size > TITLE_SIZE || (role === ROLE.heading && (isButton || Number.isNaN(size)));
}

/** How much larger a text is than the letters in the field, as far as the browser tells both. */
async function sizeBeside(text: Ref, field: Ref): Promise<number> {
  const looks = await Promise.all([text, field].map((ref) => lookOf(ref)));
  const [size, own] = looks.map((look) => Number.parseFloat(look.size ?? ''));
  return size! / own!;
}

/**
 * Whether a text stands right above its field, in letters as small. The hint in a field says less than that, but more
 * than the last one of several texts, such as the messages of a chat.
 */
async function isOnTop({ child, place }: Text, { ref, place: field }: Target): Promise<boolean> {
  const gap = field.y - place.y - place.height;
  const indent = field.x - place.x;
  if (gap < -1 || gap > LINE_GAP || indent < -1 || indent > WIDEST_INDENT) return false;
  const [role, name, size] = await Promise.all([roleOf(child), nameOf(ref), sizeBeside(child, ref)]);
  // Firefox doesn't tell the letters of drop-downs.
  const isCaption = !NO_LABELS.includes(role) && !(size > TITLE_SIZE) && !SEARCHING.test(name);
  return isCaption && (await shownBlocks(child)).length === 1;
}

/**
 * Whether a text above a field is about more than that: "Your details" stands above [First name] and [Last name], "Stay up
 * to date" above [E-mail] and "Subscribe". Then the hint says what belongs into the field.
 */
async function isForSeveral({ ref, place: field, part }: Target, shown: readonly Text[]): Promise<boolean> {
  const next = shown.find(({ place }) => place.y >= field.y && !covers(place, field));
  const parts = next ? [part, next.child] : [part];
  const controls = (await Promise.all(parts.map(controlsIn))).flat().filter(([, path]) => path !== ref[1]);
  const isFurther = controls.map(async (control) => {
    const [role, place] = await Promise.all([roleOf(control), extentsOf(control)]);
    // One with a caption of its own begins lower than the part that holds both.
    if (FIELD_ROLES.includes(role)) return !next || place.y - next.place.y < LINE_GAP;
    const isInLine = isBeside(field, place);
    return isInLine && (await shownBlocks(control)).some((text) => /\p{L}/u.test(text));
  });
  return (await Promise.all(isFurther)).includes(true);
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
  if (isBeside(field, place) || (await roleOf(child)) === ROLE.label) return false;
  const gap = field.y - place.y - place.height;
  const riseOf = ({ place: { y, height } }: Text) => place.y - y - height;
  const above = texts.find(
    (text) => text.place.x === place.x && riseOf(text) >= -1 && riseOf(text) <= gap + 1,
  );
  if (!above) return false;
  if ((await controlsIn(above.child)).length > 0) return riseOf(above) + CLEARLY_NEARER <= gap;
  const [role, ...looks] = await Promise.all([
    roleOf(above.child),
    ...[child, above.child].map((ref) => lookOf(ref)),
  ]);
  const [own, other] = looks;
  return role !== ROLE.heading && own!.size === other!.size && own!.weight === other!.weight;
}

/** Forms put labels into columns. */
export async function isLabel(ref: Ref): Promise<boolean> {
  if ((await roleOf(ref)) === ROLE.label || COLON.test(await ownText(ref))) return true;
  const labels = await visibleControls(ref, { roles: [ROLE.label], limit: 2, timeoutMs: SEARCH_MS });
  return labels.length === 1 && (await shownBlocks(ref)).length === 1;
}

/**
 * Whether a text is the label of another field, not of a group around this one. The label of a drop-down list may be
 * tied to one that does not show.
 */
export async function isOfAnother(text: Ref, field: Ref): Promise<boolean> {
  const labelled = (await relatedTo(text, RELATION.labelFor)).filter(([, path]) => path !== field[1]);
  const [own, ...places] = await Promise.all([field, ...labelled].map(extentsOf));
  const states = await Promise.all(labelled.map(statesOf));
  const isSeen = (place: PhysicalRect, index: number) =>
    hasState(states[index]!, STATE.showing) && !isUnseen(place);
  return places.some((place, index) => isSeen(place, index) && !covers(place, own!));
}
