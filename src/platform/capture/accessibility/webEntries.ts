// Lists that wait for clicks themselves and leave them to their entries, which need not say what they are.
import type { PhysicalRect } from '../../types';
import { ask, type Ref } from './bus';
import { beginningsAmong, type EntryText, entryWith } from './entryTexts';
import { extentsOf } from './extents';
import { CHILD } from './names';
import { hasState, rolesOf, STATE } from './roles';
import { actionOf, attributesOf, childCountOf, childrenOf, parentOf, roleOf, statesOf } from './tree';
import { lookOf, ownText, shownBlocks } from './webText';

/** A month has up to 42 days in a calendar. */
const MOST_ENTRIES = 42;
const LEAST_GAP = 8;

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

/** Those that begin a child of this part of a page; none where they are the words of one phrase. */
async function textsIn(part: Ref): Promise<Text[]> {
  const count = await childCountOf(part);
  if (count < 2 || count > MOST_ENTRIES) return [];
  const children = await childrenOf(part);
  const told = children.map(async (ref, index) =>
    (await beginsWithText(ref)) ? [await textOf(ref, index)] : [],
  );
  const texts = (await Promise.all(told)).flat();
  return texts.some((text, index) => index > 0 && goesOn(text, texts[index - 1]!)) ? [] : texts;
}

/** The entry of a list that holds one of the list's children. A page need not tell of the boxes around its texts. */
export async function entryAround(list: Ref, child: Ref): Promise<Ref | null> {
  const [texts, at] = await Promise.all([textsIn(list), ask<number>(child, 'Accessible.GetIndexInParent')]);
  const entry = entryWith(at, texts)?.ref;
  // Each may be a list by itself.
  const isList = entry && rolesOf('List').includes(await roleOf(entry)) && (await childCountOf(entry)) === 1;
  return isList ? (await childrenOf(entry))[0]! : (entry ?? null);
}

/** Whether a click between its texts means none of them. */
export async function isColumnOfEntries(part: Ref): Promise<boolean> {
  const [first, second] = beginningsAmong(await textsIn(part));
  return second !== undefined && second.place.y >= first!.place.y + first!.place.height;
}

/** An entry is clicked beside its text too. */
export async function isEntry(ref: Ref): Promise<boolean> {
  const [action, about] = await Promise.all([actionOf(ref), attributesOf(ref)]);
  // Browsers give some of them no other role.
  if (about['xml-roles'] === 'option') return true;
  if (action !== 'clickAncestor') return false;
  return hasState(await statesOf(ref), STATE.focusable) || (await actionOf(await parentOf(ref))) === 'click';
}
