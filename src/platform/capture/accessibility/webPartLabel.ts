// Names parts of web pages that do not say what they are.
import type { Ref } from './bus';
import { isDrawnDropDown } from './drawnDropDown';
import { extentsOf } from './extents';
import { controlTypeOf, FIELD_ROLES, hasState, RELATION, ROLE, STATE, TOGGLE_ROLES } from './roles';
import {
  actionOf,
  attributesOf,
  childCountOf,
  childrenOf,
  parentOf,
  relatedTo,
  roleOf,
  siblingOf,
  statesOf,
} from './tree';
import { valueFieldIn } from './valueField';
import { isLabel, isOfAnother, isTagged } from './webCaptionOwner';
import { CAPTION_GAP, distanceBefore } from './webCaptionPlace';
import { HIGHEST_ROW } from './webClickTarget';
import { controlsIn, firstOfRoles } from './webControls';
import { holdsEntries, isEntry } from './webEntries';
import {
  captionBefore,
  firstBlock,
  LETTER,
  MOST_PARTS,
  type Source,
  textAfter,
  toldName,
  tooltip,
  WIDEST_LETTER,
} from './webReaders';
import { isAmountInRow } from './webRow';
import { isCell } from './webTable';
import { holdsBareText, shownBlocks } from './webText';

/** What is higher is a part of the layout, not a control. */
export const HIGHEST_PLAIN = 60;
/** A page can wait for clicks as a whole, and take files that are dropped on it. */
export const HIGHEST_CARD = 500;
/** Firefox joins the texts of some parts, such as the days of a calendar. */
const JOINED = /^[\p{L}\p{N}]{40,}$/u;
const HIGHEST_PART = 3;

/** Pages also build drop-down lists out of parts that do not say what they are. */
export const labelOfPart: Source = async (ref) => {
  const part = await pressedPart(ref);
  const label = part && (await soleLabelBefore(part));
  // Each of a column of labels stands after another one.
  return label && !(await isTagged(part)) && (await isDrawnDropDown(part)) ? label : '';
};

/**
 * Some scripts wait for clicks anywhere in the page, but let what answers them have the keyboard. So can a text that is
 * only read or copied, which has no list within it.
 */
async function pressedPart(ref: Ref): Promise<Ref | null> {
  if ((await actionOf(ref)) === 'click') return ref;
  let part = ref;
  for (let step = 0; step < HIGHEST_PART; step++) {
    const [states, { height }] = await Promise.all([statesOf(part), extentsOf(part)]);
    if (height > HIGHEST_PLAIN) return null;
    if (hasState(states, STATE.focusable)) return (await holdsList(part)) ? part : null;
    part = await parentOf(part);
  }
  return null;
}

async function holdsList(part: Ref): Promise<boolean> {
  const children = (await childCountOf(part)) <= MOST_PARTS ? await childrenOf(part) : [];
  return (await Promise.all(children.map(roleOf))).includes(ROLE.list);
}

/** The label of a part of the page that is no field by itself: it stands right before it, and no further part after it. */
async function soleLabelBefore(part: Ref): Promise<string> {
  const place = await extentsOf(part);
  let inner = part;
  for (let step = 0; step < HIGHEST_PART; step++) {
    const [nearest, next, after] = await Promise.all([-1, -2, 1].map((step) => siblingOf(inner, step)));
    // There may be a line break between the two.
    const before = nearest && next && (await shownBlocks(nearest)).length === 0 ? next : nearest;
    if (after && (await roleOf(after)) !== ROLE.label && (await shownBlocks(after)).length > 0) return '';
    if (before) {
      const isOwn = async () => (await controlsIn(before)).length > 0 || isOfAnother(before, part);
      const isMeant = (await isLabel(before)) && !(await isOwn());
      const isNear = distanceBefore(place, await extentsOf(before), CAPTION_GAP) !== null;
      return isMeant && isNear ? ((await shownBlocks(before)).at(-1) ?? '') : '';
    }
    inner = await parentOf(inner);
  }
  return '';
}

/** The picture of a switch is often the label of a box that does not show. */
export const captionOfPicture: Source = async (ref) => {
  if ((await roleOf(ref)) !== ROLE.label || (await shownBlocks(ref)).length > 0) return '';
  return (await textAfter(ref)) || (await toldName(ref)) || (await tooltip(ref)) || captionBefore(ref);
};

/** A form can wait for clicks as a whole, and the label of its first field does not say what a click beside that means. */
async function beginsWithField(part: Ref, text: string): Promise<boolean> {
  const [label] = await firstOfRoles(part, [ROLE.label]);
  if (!label || label[1] === part[1] || (await firstBlock(label)) !== text) return false;
  const fields = await Promise.all((await relatedTo(label, RELATION.labelFor)).map(roleOf));
  return fields.some((role) => FIELD_ROLES.includes(role)) && (await controlsIn(part)).length > 1;
}

/** Where a switch tells the title of its row, that can be hidden from readers, and only the line below it is told. */
async function lacksTitle(row: Ref): Promise<boolean> {
  const [line, control] = (await childCountOf(row)) === 2 ? await childrenOf(row) : [];
  if (!control || !TOGGLE_ROLES.includes(await roleOf(control))) return false;
  const [whole, told] = await Promise.all([row, line!].map(extentsOf));
  const above = told!.y - whole!.y;
  const below = whole!.height - above - told!.height;
  return above >= told!.height && above > 2 * below;
}

/** Browsers show the innermost of several tooltips. Small letters begin the name of an icon. */
const innerTooltip: Source = async (ref) => {
  const [inner] = (await childCountOf(ref)) === 1 ? await childrenOf(ref) : [];
  if (!inner || controlTypeOf(await roleOf(inner)) !== 'Group') return '';
  const name = (await innerTooltip(inner)) || (await tooltip(inner)) || (await toldName(inner));
  return /^\p{Ll}/u.test(name) ? '' : name;
};

/** Behind a link: how much there is to see. */
async function isCount(part: Ref, text: string): Promise<boolean> {
  if (!/^\d{1,4}\+?$/.test(text) || (await isCell(part))) return false;
  const before = await siblingOf(part, -1);
  const [link] = before ? await controlsIn(before) : [];
  const isLink = link !== undefined && controlTypeOf(await roleOf(link)) === 'Hyperlink';
  return isLink && /\p{L}/u.test(await firstBlock(link));
}

/** What is much wider than its text is a part of the layout too, unless it waits for clicks. */
export const plainText: Source = async (ref) => {
  const [{ width, height }, action] = await Promise.all([extentsOf(ref), actionOf(ref)]);
  // Firefox can forget that cells are cells, when a menu has hidden them from readers for a while.
  const highest = (await isCell(ref)) ? HIGHEST_ROW : HIGHEST_PLAIN;
  if (height > (action === 'click' ? HIGHEST_CARD : highest)) return '';
  if (action === 'click' && ((await holdsEntries(ref)) || (await lacksTitle(ref)))) return '';
  // What is chosen with a drop-down list is not what the list is for.
  if (await valueFieldIn(ref)) return '';
  // The browser's own panes tell the names of all that stands in them as one text.
  if (!(await attributesOf(ref)).tag && (await childCountOf(ref)) > 0) return '';
  // What a group of controls is told as does not show.
  const isGroup = async () => action !== 'click' && (await controlsIn(ref)).length > 1;
  const text =
    (await firstBlock(ref)) || ((await isGroup()) ? '' : (await innerTooltip(ref)) || (await toldName(ref)));
  if (action === 'click' && (await beginsWithField(ref, text))) return '';
  const isWide = action !== 'click' && width > (text.length + 4) * WIDEST_LETTER;
  if (JOINED.test(text) || (action !== 'click' && (await isCount(ref, text)))) return '';
  const isMeant = !isWide || (await holdsBareText(ref)) || (await isEntry(ref));
  if (isMeant && LETTER.test(text)) return (await tooltip(ref)) || (await toldName(ref)) || text;
  return isMeant && !(await isAmountInRow(ref, text)) ? text : '';
};
