// Captions that a page shows with a control without saying that they belong together.
import type { PhysicalRect } from '../../types';
import { union } from '../rects';
import type { Ref } from './bus';
import { extentsOf, textExtents } from './extents';
import { CHILD, isJoining, isMeasure, tidy, withoutValue } from './names';
import { BOX_TYPES, controlTypeOf, FIELD_ROLES, FIELD_TYPES, hasState, ROLE, STATE } from './roles';
import {
  childCountOf,
  childOf,
  childrenOf,
  indexOf,
  isNothing,
  nameOf,
  ofRoles,
  parentOf,
  roleOf,
  statesOf,
} from './tree';
import { isMereCaret } from './valueField';
import { isDoubtful, isLabel, isMeantFor, isOfAbove, isOfAnother, isPhrase } from './webCaptionOwner';
import {
  asHighAsLines,
  CAPTION_GAP,
  candidatesAmong,
  distanceTo,
  isBeside,
  isOnTop,
  isRightBefore,
  LINE_GAP,
  LOWEST_EDITOR,
  type Side,
  type Target,
  type Text,
} from './webCaptionPlace';
import { COLON, isAboveHint, isBesideHint, isInForm, sizeBeside, TITLE_SIZE } from './webCloseText';
import { controlsIn, firstOfRoles } from './webControls';
import { editorFrame, withToolbars } from './webEditor';
import { neighboursOf } from './webNeighbours';
import { isCell } from './webTable';
import { lookOf, ownText, shownBlocks } from './webText';

/** With what a browser tells within it. */
const DROP_DOWN = ['ComboBox', 'Menu', 'MenuItem'];
/** Libraries wrap their fields into many parts of the same size. */
const MOST_WRAPPERS = 12;
/** How much higher than its field a part of the page may be that also holds the caption, or a row of buttons. */
const ROOM = 70;
const LONGEST_CAPTION = 60;
/** Moves two lines up from the middle of their row, by half of it. */
const MARGIN_BELOW = 6;
/** Of letters, where Chromium tells no weight. */
const NORMAL = 400;
/** Before a link. */
const OPEN_BRACKET = /(?<=\S)\s*\($/;
/** Explains a field, unlike "Invoice no.", or is a part of what is written there: "https://". */
const NO_CAPTION = /^(?:\S+ \S+|\p{Ll}\S*) .*\.$|\/$/u;

/** "24 results" says how much there is, and "1920 x 1080" are two fields. */
export const isCaption = (text: string, side: Side = 'before') =>
  text.length <= LONGEST_CAPTION && (side === 'after' || !(isMeasure(text) || text === 'x'));

/** The text nearest to the control on one side of it. */
export async function webCaption(ref: Ref, side: Side): Promise<string> {
  let inner = (await editorFrame(ref)) ?? (await shownPartOf(ref));
  let field = await placeOf(inner);
  const type = controlTypeOf(await roleOf(ref));
  const isSlider = type === 'Slider';
  const isTyped = ['Edit', 'Spinner'].includes(type);
  const isEditor = side !== 'after' && field.height >= LOWEST_EDITOR;
  for (let step = 0; step < MOST_WRAPPERS; step++) {
    const outer = await parentOf(inner);
    if (isNothing(outer)) return '';
    if (isEditor) field = await withToolbars(outer, inner, field);
    const target = { ref, place: field, side, part: inner };
    const found = (await bareText(outer, target)) || (await captionIn(target));
    const text = isSlider ? withoutValue(found) : found;
    const own = text && isTyped ? await withoutUnit(text, outer, field) : text;
    if (text) return isCaption(own, side) ? own.replace(OPEN_BRACKET, '') : '';
    const [role, { y, height }] = await Promise.all([roleOf(outer), extentsOf(outer)]);
    // A text editor may still have room to grow, and what a page means as a label can have a long explanation below.
    const room = isEditor || side === 'label' ? field.y - y : height - field.height;
    // The text in the next cell of a table says something else, and so does any other cell beside that of a box.
    const isOwnCell = (side === 'after' || BOX_TYPES.includes(type)) && (await isCell(outer));
    if (role === ROLE.documentWeb || isOwnCell || room > ROOM) return '';
    inner = outer;
  }
  return '';
}

/** Behind another field, a text can begin with its unit, or be a mere word between the two: "px Height", "hours", "to". */
async function withoutUnit(text: string, outer: Ref, field: PhysicalRect): Promise<string> {
  if (!isJoining(text)) return text;
  const isBefore = (place: PhysicalRect) => isBeside(field, place) && place.x + place.width <= field.x;
  const [first] = await firstOfRoles(outer, FIELD_ROLES, 1, isBefore);
  if (!first || !isJoining(text, await webCaption(first, 'before'))) return text;
  return /(?<=\s)\p{Lu}.*$/u.exec(text)?.[0] ?? '';
}

/** Switches are drawn around boxes that do not show, and drop-down lists around fields that hardly do. */
async function shownPartOf(ref: Ref): Promise<Ref> {
  const isShown = hasState(await statesOf(ref), STATE.showing);
  const part = isShown && !isMereCaret(await extentsOf(ref)) ? ref : await parentOf(ref);
  return isMereCaret(await extentsOf(part)) ? parentOf(part) : part;
}

/** Some sliders are told as their handles, which can stand anywhere in their lines. */
async function placeOf(part: Ref): Promise<PhysicalRect> {
  const [role, place] = await Promise.all([roleOf(part), extentsOf(part)]);
  const isHandle = controlTypeOf(role) === 'Slider' && place.width < 2 * place.height;
  if (!isHandle) return place;
  const { x, width } = await extentsOf(await parentOf(part));
  return { x, width, y: place.y + place.height / 4, height: place.height / 2 };
}

/** Firefox has no nodes for bare text: it stands between the children in the text of their parent. */
async function bareText(outer: Ref, { ref, place, side, part }: Target): Promise<string> {
  const [text, count, index] = await Promise.all([ownText(outer), childCountOf(outer), indexOf(part)]);
  const parts = text.split(CHILD);
  if (parts.length !== count + 1) return '';
  let at = side === 'after' ? index + 1 : index;
  if (side === 'before' && index > 0 && !tidy(parts[at]!)) {
    const between = await childOf(outer, index - 1);
    if (await isPartOfField([between])) at--;
  }
  const lines = parts[at]!.split('\n').filter((line) => tidy(line));
  const nearest = lines.at(side === 'after' ? 0 : -1)?.trim() ?? '';
  if (!/\p{L}/u.test(nearest) || (side !== 'after' && NO_CAPTION.test(nearest))) return '';
  // Firefox leaves out some boxes, so the text of another one can come next.
  const start = parts.slice(0, at).join(CHILD).length + Math.min(at, 1) + parts[at]!.lastIndexOf(nearest);
  const letters = await textExtents(outer, start, start + nearest.length);
  if (distanceTo(place, letters, side) === null) return '';
  const isTied = COLON.test(nearest);
  const isLine = isBeside(place, letters);
  if (side === 'before' && !isTied) {
    const size = await sizeBeside(outer, ref, start);
    const isRemark = !isLine && size < 1 && !isPhrase(nearest);
    if ((isLine && size > TITLE_SIZE) || (isRemark && !(await isInForm(ref)))) return '';
  }
  const isClose = async () =>
    isOnTop(place, letters) || (isTied && !isLine)
      ? isAboveHint(ref, nearest)
      : isRightBefore(place, letters) && isBesideHint(ref, nearest);
  const isLabel = async () => (isTied && isLine) || (lines.length === 1 && (await isClose()));
  return side !== 'label' || (await isLabel()) ? tidy(nearest) : '';
}

/** The nearest text in this part of the page, in reading order from the field. */
async function captionIn(near: Target): Promise<string> {
  const { ref, side, part } = near;
  const shown = await neighboursOf(part, side);
  const field = side === 'before' ? asHighAsLines(near.place, shown) : near.place;
  const sign = side === 'after' ? null : ((await bareSign(part)) ?? (await signIn(shown[0], field)));
  const box = sign ? union(field, sign) : field;
  const target = { ...near, place: field };
  const candidates = candidatesAmong(shown, box, side);
  const type = controlTypeOf(await roleOf(ref));
  const isFilled = FIELD_TYPES.includes(type) && type !== 'ComboBox';
  let isLineTaken = false;
  let sentence: PhysicalRect | undefined;
  for (const text of candidates) {
    const { child, place } = text;
    const isInLine = isBeside(field, place);
    // A word in bold letters is a part of its sentence.
    if ((isInLine && isLineTaken) || (sentence && isBeside(sentence, place))) continue;
    const controls = (await isLinkedLabel(child)) ? [] : await controlsIn(child);
    const [control, another] = controls;
    // A check box that turns a field on is that field's caption. One before a list selects all, or only some.
    const isAlone = isFilled && side === 'before' && isInLine && control && !another;
    if (isAlone && (await roleOf(control)) === ROLE.checkBox) return tidy(await nameOf(control));
    if (control && !isInLine)
      return (await isLabelWithTools(text, ref)) ? ((await shownBlocks(child))[0] ?? '') : '';
    // What stands before another field belongs to that one, but a caption can still stand above.
    isLineTaken ||= control !== undefined && !(side === 'before' && (await isPartOfField(controls)));
    if (control || !(await isMeantFor(target, text, candidates))) continue;
    if (await isOfAbove(shown, text, field)) return '';
    const caption = await wordsOf(text, shown, target);
    if (NO_CAPTION.test(caption)) sentence = place;
    else if (/\p{L}/u.test(caption)) {
      const upper = shown[shown.indexOf(text) + 1];
      return side === 'before' && (await isDoubtful(caption, text, upper, target)) ? '' : caption;
    }
  }
  return '';
}

/** A field can begin with a sign of its own, which its label stands above: "+49", "$", "https://". */
const isSign = (text: string) => /^(?:\P{L}+|.*\/)$/u.test(text);

async function signIn(before: Text | undefined, field: PhysicalRect): Promise<PhysicalRect | null> {
  const distance = before && isBeside(field, before.place) ? distanceTo(field, before.place, 'before') : null;
  if (distance === null || distance > CAPTION_GAP) return null;
  return isSign((await shownBlocks(before!.child)).join('')) ? before!.place : null;
}

/** In Firefox, bare text too. */
async function bareSign(part: Ref): Promise<PhysicalRect | null> {
  const outer = await parentOf(part);
  const [text, count, index] = await Promise.all([ownText(outer), childCountOf(outer), indexOf(part)]);
  const parts = text.split(CHILD);
  if (parts.length !== count + 1) return null;
  const end = parts.slice(0, index + 1).join(CHILD).length;
  const sign = parts[index] ?? '';
  return isSign(tidy(sign)) ? textExtents(outer, end - sign.length, end) : null;
}

/** A label can lead to what explains its field. */
async function isLinkedLabel(text: Ref): Promise<boolean> {
  if ((await roleOf(text)) !== ROLE.label || (await childCountOf(text)) !== 1) return false;
  const [link] = await childrenOf(text);
  return controlTypeOf(await roleOf(link!)) === 'Hyperlink';
}

/**
 * Whether the caption before these is also that of the field after them: a button that lowers its number, unlike the ×
 * that takes away what was chosen before, or a list to say more, as in "Phone [+49] [    ]".
 */
async function isPartOfField(controls: readonly Ref[]): Promise<boolean> {
  const types = (await Promise.all(controls.map(roleOf))).map(controlTypeOf);
  if (types.every((type) => DROP_DOWN.includes(type))) return true;
  return types[0] === 'Button' && /^[-−–]$/.test(await nameOf(controls[0]!));
}

/** A label above its field can have buttons at the other end of its line, unlike the label of a box to tick. */
async function isLabelWithTools({ child, place }: Text, field: Ref): Promise<boolean> {
  if ((await roleOf(child)) !== ROLE.label || (await isOfAnother(child, field))) return false;
  const tools = await controlsIn(child);
  const places = await Promise.all(tools.map(extentsOf));
  const areAtEnd = places.every(({ x }) => x > place.x + place.width / 2);
  return areAtEnd && (await ofRoles(tools, FIELD_ROLES)).length === 0;
}

/** What a caption says: its title, where an explanation stands below that. */
async function wordsOf(text: Text, shown: readonly Text[], target: Target): Promise<string> {
  const { place, side } = target;
  const isInLine = isBeside(place, text.place);
  const upper = side === 'after' ? undefined : shown[shown.indexOf(text) + 1];
  const isTitled = upper !== undefined && (await isTitleOf(text, upper, target));
  const [caption = '', next, ...others] = await shownBlocks(isTitled ? upper.child : text.child);
  // A caption can have an explanation or a remark, but more texts are other things, and so are two above a field.
  const isOne = !next || (isInLine && others.length === 0) || (await roleOf(text.child)) === ROLE.label;
  return isOne || side === 'after' ? caption : '';
}

/**
 * Beside a field, both stand beside its middle together. Above it, the letters of the title are bolder and larger, and those
 * of the explanation smaller than in the field, unlike a caption below the heading of a form.
 */
async function isTitleOf(text: Text, upper: Text, { ref, place: field }: Target): Promise<boolean> {
  const gap = text.place.y - upper.place.y - upper.place.height;
  if (gap < -1 || gap > LINE_GAP || (await controlsIn(upper.child)).length > 0) return false;
  const offset = ({ y, height }: PhysicalRect) => Math.abs(y + height / 2 - field.y - field.height / 2);
  if (isBeside(field, text.place))
    return offset(union(upper.place, text.place)) < offset(text.place) + MARGIN_BELOW;
  if ((await isLabel(text.child)) || !((await sizeBeside(text.child, ref)) < 1)) return false;
  const [own, other] = await Promise.all([text, upper].map(({ child }) => lookOf(child)));
  const isBolder = Number(other!.weight ?? NORMAL) > Number(own!.weight ?? NORMAL);
  return isBolder && Number.parseFloat(other!.size ?? '') > Number.parseFloat(own!.size ?? '');
}
