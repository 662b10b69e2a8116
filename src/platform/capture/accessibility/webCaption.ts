// Captions that a page shows with a field without saying that they belong together.
import type { PhysicalRect } from '../../types';
import { centerOf, covers, holds, union } from '../rects';
import { ask, type Ref } from './bus';
import { extentsOf } from './extents';
import { CHILD, isMeasure, tidy } from './names';
import {
  CELL_ROLES,
  controlTypeOf,
  FIELD_ROLES,
  hasState,
  INTERACTIVE_ROLES,
  isTextField,
  RELATION,
  ROLE,
  ROW_HEADERS,
  STATE,
} from './roles';
import {
  attributesOf,
  childCountOf,
  childrenOf,
  isNothing,
  nameOf,
  opensPopup,
  parentOf,
  relatedTo,
  roleOf,
  statesOf,
} from './tree';
import { visibleControls } from './visibleControls';
import { isUnseen, lookOf, ownText, shownBlocks } from './webText';

/** Captions also stand in cells and lists, and in the first cell of a row. */
const CONTROLS = INTERACTIVE_ROLES.filter(
  (role) => !CELL_ROLES.includes(role) && !ROW_HEADERS.includes(role),
);
/** Libraries wrap their fields into many parts of the same size. */
const MOST_WRAPPERS = 12;
const HIGHEST_FRAME = 7;
const HIGHEST_BODY = 2;
const HIGHEST_PART = 3;
/** How many siblings before or after a field may be its caption. */
const NEIGHBOURS = 5;
const SEARCH_MS = 200;
/** How much higher than its field a part of the page may be that also holds the caption. */
const ROOM = 60;
const CAPTION_GAP = 16;
/** A line between a label and its field may explain it. */
const LABEL_GAP = 32;
const LINE_GAP = 10;
/** Of a field in its frame. */
const WIDEST_INDENT = 24;
/** How much larger than those in the field the letters of a title are. */
const TITLE_SIZE = 1.25;
/** Such a field is known by its hint, and what stands above it is searched. */
const SEARCHING = /search|filter|find/i;
const LONGEST_CAPTION = 60;
/** Ends what the page means as a caption, tied to its field or not. */
const COLON = /\p{L}.*:\s*$/u;
/** Before a link. */
const OPEN_BRACKET = /(?<=\S)\s*\($/;
/** Explains a field, unlike "Invoice no.", or is a part of what is written there: "https://". */
const NO_CAPTION = /^(?:\S+ \S+|\p{Ll}\S*) .*\.$|\/$/u;
/** Of the lines of a caption and its field. */
const OVERLAP = 5;
const CLEARLY_NEARER = 4;
const LOWEST_EDITOR = 50;
const WIDEST_PICTURE = 60;
const TOOLBAR_GAP = 8;
/** Above an editor there may be a heading or a paragraph, which keep a larger distance than labels. */
const HEADING_GAP = 24;
const TOOLS = ['Button', 'ComboBox', 'Menu', 'MenuItem'];

type Side = 'label' | 'before' | 'after';

interface Text {
  child: Ref;
  place: PhysicalRect;
}

/** The field that needs a caption, with the tools of a text editor. */
interface Target {
  ref: Ref;
  place: PhysicalRect;
  side: Side;
}

/**
 * The text nearest to the field: after it for a box to tick, else before it in the same line or above it. "label"
 * takes only what the page means as a label.
 */
export async function webCaption(ref: Ref, side: Side): Promise<string> {
  let inner = (await editorFrame(ref)) ?? (await shownPartOf(ref));
  let field = await extentsOf(inner);
  const isEditor = side !== 'after' && field.height >= LOWEST_EDITOR;
  for (let step = 0; step < MOST_WRAPPERS; step++) {
    const outer = await parentOf(inner);
    if (isNothing(outer)) return '';
    if (isEditor) field = await withToolbars(outer, inner, field);
    const text =
      (await bareText(outer, inner, side)) || (await captionIn(outer, inner, { ref, place: field, side }));
    // "24 results" says how much there is.
    const isCaption = text.length <= LONGEST_CAPTION && (side === 'after' || !isMeasure(text));
    if (text) return isCaption ? text.replace(OPEN_BRACKET, '') : '';
    const [role, { y, height }] = await Promise.all([roleOf(outer), extentsOf(outer)]);
    // A text editor may still have room to grow.
    const room = isEditor ? field.y - y : height - field.height;
    // The text in the next cell of a table says something else.
    const isCell = side === 'after' && role === ROLE.tableCell;
    if (role === ROLE.documentWeb || isCell || room > ROOM) return '';
    inner = outer;
  }
  return '';
}

/** Switches are drawn around boxes that do not show, and some sliders are told as their handles. */
async function shownPartOf(ref: Ref): Promise<Ref> {
  const [role, states, place] = await Promise.all([roleOf(ref), statesOf(ref), extentsOf(ref)]);
  const isHandle = controlTypeOf(role) === 'Slider' && place.width < 2 * place.height;
  return hasState(states, STATE.showing) && !isUnseen(place) && !isHandle ? ref : parentOf(ref);
}

/** Some pages draw the hint of an empty field as a text of their own, which lies over it. */
export async function hintOver(ref: Ref): Promise<string> {
  const [field, text] = await Promise.all([extentsOf(ref), ownText(ref)]);
  let inner = ref;
  for (let step = 0; step < HIGHEST_BODY && !tidy(text); step++) {
    const [outer, index] = await Promise.all([
      parentOf(inner),
      ask<number>(inner, 'Accessible.GetIndexInParent'),
    ]);
    const count = await childCountOf(outer);
    for (const at of [index - 1, index + 1].filter((at) => at >= 0 && at < count)) {
      const beside = await ask<Ref>(outer, 'Accessible.GetChildAtIndex', 'i', at);
      const place = await extentsOf(beside);
      const isOver =
        !isUnseen(place) && holds(field, centerOf(place)) && (await controlsIn(beside)).length === 0;
      const hint = isOver && !(await isValueOf(ref, beside)) ? (await shownBlocks(beside))[0] : '';
      if (hint && /\p{L}/u.test(hint)) return hint;
    }
    inner = outer;
  }
  return '';
}

/** Drop-down lists that can be searched draw their value in the same way, but not as pale as a hint. */
async function isValueOf(field: Ref, text: Ref): Promise<boolean> {
  if (controlTypeOf(await roleOf(field)) !== 'ComboBox') return false;
  const [own, other] = await Promise.all([lookOf(field), lookOf(text)]);
  return own['fg-color'] === other['fg-color'];
}

/** Many text editors are pages of their own within the page. */
async function editorFrame(ref: Ref): Promise<Ref | null> {
  let above = ref;
  for (let step = 0; step < HIGHEST_BODY; step++) {
    const isPage = (await roleOf(above)) === ROLE.documentWeb;
    above = await parentOf(above);
    if (isPage) return (await attributesOf(above)).tag === 'iframe' ? above : null;
  }
  return null;
}

/** The caption of a text editor stands above the menus and buttons for its styles. */
async function withToolbars(outer: Ref, inner: Ref, field: PhysicalRect): Promise<PhysicalRect> {
  const index = await ask<number>(inner, 'Accessible.GetIndexInParent');
  let editor = field;
  for (let at = index - 1; at >= Math.max(0, index - NEIGHBOURS); at--) {
    const before = await ask<Ref>(outer, 'Accessible.GetChildAtIndex', 'i', at);
    const place = await extentsOf(before);
    if (isUnseen(place)) continue;
    const gap = Math.abs(editor.y - place.y - place.height);
    if (gap > TOOLBAR_GAP || place.width < field.width / 2 || !(await holdsTools(before))) break;
    editor = union(editor, place);
  }
  return editor;
}

async function holdsTools(ref: Ref): Promise<boolean> {
  const roles = await Promise.all((await controlsIn(ref)).map(roleOf));
  return roles.length > 1 && roles.every((role) => TOOLS.includes(controlTypeOf(role)));
}

/** Firefox has no nodes for bare text: it stands between the children in the text of their parent. */
async function bareText(outer: Ref, inner: Ref, side: Side): Promise<string> {
  const [text, count, index] = await Promise.all([
    ownText(outer),
    childCountOf(outer),
    ask<number>(inner, 'Accessible.GetIndexInParent'),
  ]);
  const parts = text.split(CHILD);
  if (parts.length !== count + 1) return '';
  const lines = (parts[side === 'after' ? index + 1 : index] ?? '').split('\n').filter((line) => tidy(line));
  const nearest = lines.at(side === 'after' ? 0 : -1) ?? '';
  const isMeant = (side === 'label' ? COLON : /\p{L}/u).test(nearest);
  return isMeant && (side === 'after' || !NO_CAPTION.test(tidy(nearest))) ? tidy(nearest) : '';
}

/** The nearest text in this part of the page, in reading order from the field. */
async function captionIn(outer: Ref, inner: Ref, target: Target): Promise<string> {
  const { ref, place: field, side } = target;
  const shown = await neighboursOf(outer, inner, side);
  const candidates = candidatesAmong(shown, field, side);
  let isLineTaken = false;
  let sentence: PhysicalRect | undefined;
  for (const text of candidates) {
    const { child, place } = text;
    const isInLine = isBeside(field, place);
    // A word in bold letters is a part of its sentence.
    if ((isInLine && isLineTaken) || (sentence && isBeside(sentence, place))) continue;
    const [control, another] = await controlsIn(child);
    // A check box that turns a field on is that field's caption.
    const isAlone = side === 'before' && isInLine && control && !another;
    if (isAlone && (await roleOf(control)) === ROLE.checkBox) return tidy(await nameOf(control));
    if (control && !isInLine)
      return (await isLabelWithTools(text, ref)) ? ((await shownBlocks(child))[0] ?? '') : '';
    // What stands before another field belongs to that one, but a caption can still stand above.
    isLineTaken ||= control !== undefined && !(await isStepButton(control));
    if (control || !(await isMeantFor(target, text, candidates))) continue;
    if (await isOfAbove(shown, text, field)) return '';
    const caption = await wordsOf(text, shown, target);
    if (NO_CAPTION.test(caption)) sentence = place;
    else if (/\p{L}/u.test(caption)) return caption;
  }
  return '';
}

/** A label above its field can have buttons at the other end of its line, unlike the label of a box to tick. */
async function isLabelWithTools({ child, place }: Text, field: Ref): Promise<boolean> {
  if ((await roleOf(child)) !== ROLE.label || (await isOfAnother(child, field))) return false;
  const tools = await controlsIn(child);
  const [roles, places] = await Promise.all([
    Promise.all(tools.map(roleOf)),
    Promise.all(tools.map(extentsOf)),
  ]);
  const isField = roles.some((role) => FIELD_ROLES.includes(role));
  return !isField && places.every(({ x }) => x > place.x + place.width / 2);
}

/** What shows on this side of a part of the page, the nearest first. */
async function neighboursOf(outer: Ref, inner: Ref, side: Side): Promise<Text[]> {
  const [count, index] = await Promise.all([
    childCountOf(outer),
    ask<number>(inner, 'Accessible.GetIndexInParent'),
  ]);
  const steps = Array.from({ length: NEIGHBOURS }, (_, step) => step + 1);
  const after = steps.map((step) => index + step);
  // A label can come after its field and be moved above it.
  const before = steps.map((step) => index - step);
  const near = { after, before, label: [...before, ...after] }[side];
  const texts = near
    .filter((at) => at >= 0 && at < count)
    .map(async (at) => {
      const child = await ask<Ref>(outer, 'Accessible.GetChildAtIndex', 'i', at);
      return { child, place: await extentsOf(child) };
    });
  return (await Promise.all(texts)).filter(({ place }) => !isUnseen(place));
}

/** Those that stand where a caption can: first the ones in the field's line, in the page's order. */
function candidatesAmong(shown: readonly Text[], field: PhysicalRect, side: Side): Text[] {
  const distance = (text: PhysicalRect) =>
    side === 'after' ? distanceAfter(field, text) : distanceBefore(field, text, reachOf(field, side));
  // What comes right before a field may stand at the other end of its line.
  const beyond = shown.findIndex(({ place }) => !isBeside(field, place));
  const line = beyond < 0 ? shown : shown.slice(0, beyond);
  const rank = (one: Text) => (line.includes(one) ? line.indexOf(one) : line.length + distance(one.place)!);
  return shown
    .filter(({ place }) => distance(place) !== null)
    .sort((one, other) => rank(one) - rank(other) || one.place.y - other.place.y);
}

/** Whether the page can mean a text for this field, and not for another one. */
async function isMeantFor(target: Target, text: Text, candidates: readonly Text[]): Promise<boolean> {
  const { ref, place: field, side } = target;
  const isMeant = side !== 'label' || (await isLabel(text.child)) || (await isOnTop(text, target));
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

/** What a caption says. In the field's line, that may be the title above an explanation. */
async function wordsOf(text: Text, shown: readonly Text[], { place, side }: Target): Promise<string> {
  const isInLine = isBeside(place, text.place);
  const upper = isInLine && side !== 'after' ? shown[shown.indexOf(text) + 1] : undefined;
  const isTitled = upper !== undefined && (await isTitleOf(text, upper, place));
  const blocks = await shownBlocks(isTitled ? upper.child : text.child);
  return blocks.at(side === 'after' || isInLine ? 0 : -1) ?? '';
}

/** Whether a text beside a field only explains it, below a title. Together they stand beside the field's middle. */
async function isTitleOf(text: Text, upper: Text, field: PhysicalRect): Promise<boolean> {
  const gap = text.place.y - upper.place.y - upper.place.height;
  const offset = ({ y, height }: PhysicalRect) => Math.abs(y + height / 2 - field.y - field.height / 2);
  const isPair = gap >= -1 && gap <= LINE_GAP && offset(union(upper.place, text.place)) < offset(text.place);
  return isPair && (await controlsIn(upper.child)).length === 0;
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
  const isCaption = role !== ROLE.heading && !(size > TITLE_SIZE) && !SEARCHING.test(name);
  return isCaption && (await shownBlocks(child)).length === 1;
}

/** Lowers the number in the field after it, unlike the × that takes away what was chosen before. */
const isStepButton = async (control: Ref) =>
  controlTypeOf(await roleOf(control)) === 'Button' && /^[-−–]$/.test(await nameOf(control));

/**
 * Whether a text belongs to what stands above it, not to the field: to another field that is nearer, or to texts that look
 * the same and are no farther away, such as the messages of a chat.
 */
async function isOfAbove(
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
async function isLabel(ref: Ref): Promise<boolean> {
  if ((await roleOf(ref)) === ROLE.label || COLON.test(await ownText(ref))) return true;
  const labels = await visibleControls(ref, { roles: [ROLE.label], limit: 2, timeoutMs: SEARCH_MS });
  return labels.length === 1 && (await shownBlocks(ref)).length === 1;
}

/**
 * Whether a text is the label of another field, not of a group around this one. The label of a drop-down list may be
 * tied to one that does not show.
 */
async function isOfAnother(text: Ref, field: Ref): Promise<boolean> {
  const labelled = (await relatedTo(text, RELATION.labelFor)).filter(([, path]) => path !== field[1]);
  const [own, ...places] = await Promise.all([field, ...labelled].map(extentsOf));
  const states = await Promise.all(labelled.map(statesOf));
  const isSeen = (place: PhysicalRect, index: number) =>
    hasState(states[index]!, STATE.showing) && !isUnseen(place);
  return places.some((place, index) => isSeen(place, index) && !covers(place, own!));
}

/** The label of a part of the page that is no field by itself: it stands right before it, and no further part after it. */
export async function soleLabelBefore(part: Ref): Promise<string> {
  const place = await extentsOf(part);
  let inner = part;
  for (let step = 0; step < HIGHEST_PART; step++) {
    const outer = await parentOf(inner);
    const [count, index] = await Promise.all([
      childCountOf(outer),
      ask<number>(inner, 'Accessible.GetIndexInParent'),
    ]);
    const [nearest, next, after] = await Promise.all(
      [index - 1, index - 2, index + 1].map(async (at) =>
        at >= 0 && at < count ? ask<Ref>(outer, 'Accessible.GetChildAtIndex', 'i', at) : null,
      ),
    );
    // There may be a line break between the two.
    const before = nearest && next && (await shownBlocks(nearest)).length === 0 ? next : nearest;
    if (after && (await roleOf(after)) !== ROLE.label && (await shownBlocks(after)).length > 0) return '';
    if (before) {
      const isMeant = (await isLabel(before)) && !(await isOfAnother(before, part));
      const isNear = distanceBefore(place, await extentsOf(before), CAPTION_GAP) !== null;
      return isMeant && isNear ? ((await shownBlocks(before)).at(-1) ?? '') : '';
    }
    inner = outer;
  }
  return '';
}

/** The title of a frame around the field, where that is the only one in it. */
export async function frameTitle(field: Ref): Promise<string> {
  let above = field;
  for (let step = 0; step < HIGHEST_FRAME; step++) {
    above = await parentOf(above);
    if (isNothing(above)) return '';
    if ((await attributesOf(above)).tag !== 'fieldset') continue;
    const fields = await visibleControls(above, { roles: FIELD_ROLES, limit: 2, timeoutMs: SEARCH_MS });
    return fields.length === 1 ? tidy(await nameOf(above)) : '';
  }
  return '';
}

/** At most two. Pages hide the box of a switch behind a picture of their own. */
export async function controlsIn(ref: Ref): Promise<Ref[]> {
  const [role, states] = await Promise.all([roleOf(ref), statesOf(ref)]);
  if (CONTROLS.includes(role) || isTextField(states)) return [ref];
  const shown = await visibleControls(ref, { roles: CONTROLS, cells: false, limit: 2, timeoutMs: SEARCH_MS });
  if (shown.length > 0 || (await childCountOf(ref)) > NEIGHBOURS) return shown;
  const children = await childrenOf(ref);
  const roles = await Promise.all(children.map(roleOf));
  return children.filter((_, index) => CONTROLS.includes(roles[index]!)).slice(0, 2);
}

function isBeside(field: PhysicalRect, text: PhysicalRect): boolean {
  const middle = text.y + text.height / 2;
  return middle >= field.y - 4 && middle <= field.y + field.height + 4;
}

/** How far above the field its caption may stand. */
function reachOf({ height }: PhysicalRect, side: Side): number {
  if (side === 'label') return LABEL_GAP;
  return height >= LOWEST_EDITOR ? HEADING_GAP : CAPTION_GAP;
}

/** Null for what does not stand before the field. One in the same line wins over one above. */
function distanceBefore(field: PhysicalRect, text: PhysicalRect, reach: number): number | null {
  if (isBeside(field, text) && text.x + text.width <= field.x + 1) return field.x - text.x - text.width;
  const gap = field.y - text.y - text.height;
  const overlaps = text.x < field.x + field.width && text.x + text.width > field.x;
  return gap >= -OVERLAP && gap <= reach && overlaps && isAligned(field, text) ? gap + field.width : null;
}

/** Unlike the heading above a whole line. There may be a picture before the field. */
const isAligned = (field: PhysicalRect, text: PhysicalRect) =>
  [0, 0.5].some((share) => Math.abs(field.x - text.x + share * (field.width - text.width)) <= WIDEST_PICTURE);

const distanceAfter = (box: PhysicalRect, text: PhysicalRect): number | null =>
  text.x >= box.x + box.width - 1 && isBeside(box, text) ? text.x - box.x - box.width : null;
