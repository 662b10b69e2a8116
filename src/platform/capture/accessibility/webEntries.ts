// Lists that wait for clicks themselves and leave them to their entries, which need not say what they are.
import type { PhysicalRect } from '../../types';
import { ask, type Ref } from './bus';
import { extentsOf } from './extents';
import { CHILD } from './names';
import { hasState, rolesOf, STATE } from './roles';
import { actionOf, attributesOf, childCountOf, childrenOf, parentOf, roleOf, statesOf } from './tree';
import { lookOf, ownText, shownBlocks } from './webText';

/** A month has up to 42 days in a calendar. */
const MOST_ENTRIES = 42;
const LEAST_GAP = 8;

interface Kind {
  tag: string;
  classes: string[];
  letters: string;
  isInline: boolean;
  place: PhysicalRect;
}

async function kindOf(ref: Ref): Promise<Kind> {
  const [{ tag = '', class: names = '', display = 'inline' }, look, place] = await Promise.all([
    attributesOf(ref),
    lookOf(ref),
    extentsOf(ref),
  ]);
  const classes = names.split(/\s+/).filter(Boolean);
  const letters = [look.size, look.weight, look['fg-color']].join();
  return { tag, classes, letters, isInline: display === 'inline', place };
}

/** Whether a text is a part of the phrase before it, such as a word in bold letters. */
function goesOn({ isInline, place: { x, y, height } }: Kind, { place: before }: Kind): boolean {
  const isInLine = y < before.y + before.height && y + height > before.y;
  return isInline && isInLine && Math.abs(x - before.x - before.width) < LEAST_GAP;
}

/** The chosen entry may look different, but then has a class more than the others. */
function isAlike(one: Kind, other: Kind): boolean {
  const [few, many] = [one.classes, other.classes].sort((a, b) => a.length - b.length) as [
    string[],
    string[],
  ];
  const isSubset = few.every((name) => many.includes(name));
  const isMarked = few.length > 0 && few.length < many.length;
  return one.tag === other.tag && isSubset && (isMarked || one.letters === other.letters);
}

/** Takes few questions for most, as there may be many. */
async function beginsWithText(ref: Ref): Promise<boolean> {
  const text = await ownText(ref);
  // A word in small letters may be drawn as a picture.
  const isPlain = !text.includes(CHILD) && /[\p{Lu}\p{N}]/u.test(text);
  return isPlain || /[\p{L}\p{N}]/u.test((await shownBlocks(ref))[0] ?? '');
}

/** What begins each entry; nothing for a card or a row, whose texts all say something about one thing. */
async function beginningsIn(list: Ref): Promise<Ref[]> {
  const count = await childCountOf(list);
  if (count < 2 || count > MOST_ENTRIES) return [];
  const children = await childrenOf(list);
  const haveText = await Promise.all(children.map(beginsWithText));
  const named = children.filter((_, index) => haveText[index]);
  const [first, ...others] = await Promise.all(named.map(kindOf));
  if (others.some((one, index) => goesOn(one, index === 0 ? first! : others[index - 1]!))) return [];
  const alike = named.slice(1).filter((_, index) => isAlike(others[index]!, first!));
  return alike.length > 0 ? [named[0]!, ...alike] : [];
}

/** The entry of a list that holds one of the list's children. A page need not tell of the boxes around its texts. */
export async function entryAround(list: Ref, child: Ref): Promise<Ref | null> {
  const beginnings = await beginningsIn(list);
  const places = await Promise.all(
    [child, ...beginnings].map((ref) => ask<number>(ref, 'Accessible.GetIndexInParent')),
  );
  const [own, ...starts] = places;
  const entry = beginnings[starts.findLastIndex((start) => start <= own!)] ?? null;
  // Each may be a list by itself.
  const isList = entry && rolesOf('List').includes(await roleOf(entry)) && (await childCountOf(entry)) === 1;
  return isList ? (await childrenOf(entry))[0]! : entry;
}

/** Whether a click between its texts means none of them. */
export async function isColumnOfEntries(part: Ref): Promise<boolean> {
  const [first, second] = await Promise.all((await beginningsIn(part)).map(extentsOf));
  return second !== undefined && second.y >= first!.y + first!.height;
}

/** An entry is clicked beside its text too. */
export async function isEntry(ref: Ref): Promise<boolean> {
  if ((await actionOf(ref)) !== 'clickAncestor') return false;
  return hasState(await statesOf(ref), STATE.focusable) || (await actionOf(await parentOf(ref))) === 'click';
}
