// Lists that wait for clicks themselves and leave them to their entries, which need not say what they are.
import type { PhysicalRect } from '../../types';
import { centerOf, union } from '../rects';
import type { Ref } from './bus';
import { areApart, beginningsAmong, type EntryText, entryWith } from './entryTexts';
import { extentsOf, textExtents } from './extents';
import { CHILD } from './names';
import { controlTypeOf, hasState, rolesOf, STATE } from './roles';
import {
  actionOf,
  attributesOf,
  childCountOf,
  childrenOf,
  descriptionOf,
  indexOf,
  nameOf,
  parentOf,
  roleOf,
  statesOf,
} from './tree';
import { controlsIn } from './webControls';
import { holdsBareText, lookOf, ownText, shownBlocks } from './webText';

/** A month has up to 42 days in a calendar. */
const MOST_ENTRIES = 42;
const LEAST_GAP = 8;
const LEAST_PADDING = 3;

interface Text extends EntryText {
  ref: Ref;
  isInline: boolean;
  place: PhysicalRect;
}

async function textOf(ref: Ref, index: number): Promise<Text> {
  const [about, look, place] = await Promise.all([attributesOf(ref), lookOf(ref), extentsOf(ref)]);
  return {
    ref,
    index,
    role: about['xml-roles'] ?? '',
    tag: about.tag ?? '',
    classes: about.class?.split(/\s+/).filter(Boolean) ?? [],
    size: look.size ?? '',
    weight: look.weight ?? '',
    colour: look['fg-color'] ?? '',
    isInline: (about.display ?? 'inline') === 'inline',
    place,
  };
}

/** Unlike plain parts of the page, which can also be the lines of a card. Browsers tell no boxes around words in a line. */
const isEntryTag = ({ tag, role, isInline }: Text) =>
  role !== '' || isInline || ['a', 'dl', 'li'].includes(tag);

/** Whether a text is a part of the phrase before it, such as a word in bold letters. */
function goesOn({ isInline, place: { x, y, height } }: Text, { place: before }: Text): boolean {
  const isInLine = y < before.y + before.height && y + height > before.y;
  return isInline && isInLine && Math.abs(x - before.x - before.width) < LEAST_GAP;
}

/** Takes few questions for most, as there may be many. */
async function beginsWithText(ref: Ref): Promise<boolean> {
  const text = await ownText(ref);
  // A word in small letters may be drawn as a picture.
  const isPlain = !text.includes(CHILD) && /[\p{Lu}\p{N}]/u.test(text);
  return isPlain || /[\p{L}\p{N}]/u.test((await shownBlocks(ref))[0] ?? '');
}

/** Where a part of a page shows its texts and pictures. */
async function contentOf(part: Ref): Promise<PhysicalRect> {
  if (await holdsBareText(part)) return textExtents(part, 0, (await ownText(part)).length);
  const children = await childrenOf(part);
  return (await Promise.all((children.length > 0 ? children : [part]).map(extentsOf))).reduce(union);
}

/** Whether they stand side by side as close to one another, as in a bar, unlike the cells of a row. */
async function areEven(texts: readonly Text[]): Promise<boolean> {
  const places = await Promise.all(texts.map(({ ref }) => contentOf(ref)));
  const gaps = places
    .slice(1)
    .map(({ x }, index) => x - places[index]!.x - places[index]!.width)
    .filter((gap) => gap >= 0);
  return gaps.length > 1 && Math.max(...gaps) - Math.min(...gaps) <= LEAST_PADDING;
}

async function beginsWithPicture(part: Ref): Promise<boolean> {
  const [first] = (await ownText(part)).startsWith(CHILD) ? await childrenOf(part) : [];
  return first !== undefined && (await shownBlocks(first)).length === 0;
}

/**
 * Entries below one another have room or a picture before their text, unlike the lines of a card, which has room around
 * them all, but pages without styles have none at all. Those side by side have as much on either side, unlike the cells of a row.
 */
async function areSpaced(part: Ref, texts: readonly Text[]): Promise<boolean> {
  const [first, ...others] = texts;
  const last = others.at(-1)!;
  const [one, other, around] = await Promise.all([
    contentOf(first!.ref),
    contentOf(last.ref),
    extentsOf(part),
  ]);
  const before = other.x - last.place.x;
  const after = last.place.x + last.place.width - other.x - other.width;
  const isColumn = first!.place.x === last.place.x && first!.place.width === last.place.width;
  const { place, classes } = first!;
  const isPlain = classes.length === 0 && Math.max(place.x - around.x, place.y - around.y) < LEAST_PADDING;
  return isColumn
    ? one.x === other.x && (before >= LEAST_PADDING || isPlain || (await beginsWithPicture(last.ref)))
    : place.y > centerOf(around).y || Math.abs(after - before) <= LEAST_PADDING || areEven(texts);
}

/** Those that begin a child of this part of a page; none where they are the words of one phrase. */
async function textsIn(part: Ref): Promise<Text[]> {
  const count = await childCountOf(part);
  if (count < 2 || count > MOST_ENTRIES) return [];
  const children = await childrenOf(part);
  const told = children.map(async (ref, index) =>
    (await beginsWithText(ref)) ? [await textOf(ref, index)] : [],
  );
  const texts = (await Promise.all(told)).flat();
  if (texts.length < 2 || texts.some((text, index) => index > 0 && goesOn(text, texts[index - 1]!)))
    return [];
  const areEntries =
    texts.every(isEntryTag) || areApart(beginningsAmong(texts)) || (await areSpaced(part, texts));
  return areEntries ? texts : [];
}

/** What tells its own tooltip is no picture of the text beside it. Firefox tells that as a name. */
async function isNamed(part: Ref): Promise<boolean> {
  const [role, name, tooltip] = await Promise.all([roleOf(part), nameOf(part), descriptionOf(part)]);
  return tooltip !== '' || (name !== '' && controlTypeOf(role) === 'Group');
}

/** The entry of a list that holds one of the list's children. A page need not tell of the boxes around its texts. */
export async function entryAround(list: Ref, child: Ref): Promise<Ref | null> {
  if (await isNamed(child)) return child;
  const [texts, at] = await Promise.all([textsIn(list), indexOf(child)]);
  const entry = entryWith(at, texts)?.ref;
  // Each may be a list by itself.
  const isList = entry && rolesOf('List').includes(await roleOf(entry)) && (await childCountOf(entry)) === 1;
  return isList ? (await childrenOf(entry))[0]! : (entry ?? null);
}

/** Firefox tells of no plain boxes around texts: those stand between the children in the text of the whole list. */
async function holdsBareEntries(part: Ref): Promise<boolean> {
  const text = (await holdsBareText(part)) ? await ownText(part) : '';
  const texts = [...text.matchAll(new RegExp(`(?:^|${CHILD})[^${CHILD}\\p{L}]*\\p{L}`, 'gu'))];
  const [first, ...others] = await Promise.all(
    texts.slice(0, MOST_ENTRIES).map(({ 0: { length }, index }) => {
      const end = index + length;
      return textExtents(part, end - 1, end);
    }),
  );
  return others.some(({ x, y }) => x === first!.x && y >= first!.y + first!.height);
}

/** Whether a click between its texts means none of them, as on one of several pictures with a text below each. */
export async function holdsEntries(part: Ref): Promise<boolean> {
  if (await holdsBareEntries(part)) return true;
  const [beginnings, around] = [beginningsAmong(await textsIn(part)), await extentsOf(part)];
  const [first, second] = beginnings;
  const isColumn = second !== undefined && second.place.y >= first!.place.y + first!.place.height;
  const isBelow = second !== undefined && first!.place.y > centerOf(around).y;
  return isColumn || isBelow || areApart(beginnings) || areEven(beginnings);
}

/** An entry is clicked beside its text too. Some libraries let a whole page wait for clicks, which is no list of its bars. */
export async function isEntry(ref: Ref): Promise<boolean> {
  const [action, about] = await Promise.all([actionOf(ref), attributesOf(ref)]);
  // Browsers give some of them no other role.
  if (about['xml-roles'] === 'option') return true;
  if (action !== 'clickAncestor') return false;
  if (hasState(await statesOf(ref), STATE.focusable)) return true;
  return (await actionOf(await parentOf(ref))) === 'click' && (await controlsIn(ref)).length <= 1;
}
