// Lists that wait for clicks themselves and leave them to their entries, which need not say what they are.
import type { PhysicalRect } from '../../types';
import { ask, type Ref } from './bus';
import { extentsOf } from './extents';
import { actionOf, attributesOf, childCountOf, childrenOf, parentOf } from './tree';
import { lookOf, shownBlocks } from './webText';

const MOST_ENTRIES = 30;
const LEAST_GAP = 8;

interface Kind {
  tag: string;
  classes: string[];
  letters: string;
  isInline: boolean;
  place: PhysicalRect;
}

async function kindOf(ref: Ref): Promise<Kind> {
  const [{ tag = '', class: names = '', display = 'inline' }, { size, weight }, place] = await Promise.all([
    attributesOf(ref),
    lookOf(ref),
    extentsOf(ref),
  ]);
  const classes = names.split(/\s+/).filter(Boolean);
  return { tag, classes, letters: `${size} ${weight}`, isInline: display === 'inline', place };
}

/** Whether a text is a part of the phrase before it, such as a word in bold letters. */
function goesOn({ isInline, place: { x, y, height } }: Kind, { place: before }: Kind): boolean {
  const isInLine = y < before.y + before.height && y + height > before.y;
  return isInline && isInLine && Math.abs(x - before.x - before.width) < LEAST_GAP;
}

/** The chosen entry may look different, but is of the same class. */
function isAlike(one: Kind, other: Kind): boolean {
  const isPlain = one.classes.length === 0 && other.classes.length === 0;
  const isSame = isPlain
    ? one.letters === other.letters
    : one.classes.some((name) => other.classes.includes(name));
  return one.tag === other.tag && isSame;
}

/** What begins each entry; nothing for a card or a row, whose texts all say something about one thing. */
async function beginningsIn(list: Ref): Promise<Ref[]> {
  const count = await childCountOf(list);
  if (count < 2 || count > MOST_ENTRIES) return [];
  const children = await childrenOf(list);
  const texts = await Promise.all(children.map(shownBlocks));
  const named = children.filter((_, index) => /\p{L}/u.test(texts[index]![0] ?? ''));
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
  return beginnings[starts.findLastIndex((start) => start <= own!)] ?? null;
}

/** Whether a click between its texts means none of them. */
export async function isColumnOfEntries(part: Ref): Promise<boolean> {
  const [first, second] = await Promise.all((await beginningsIn(part)).map(extentsOf));
  return second !== undefined && second.y >= first!.y + first!.height;
}

/** An entry is clicked beside its text too. */
export const isEntry = async (ref: Ref) =>
  (await actionOf(ref)) === 'clickAncestor' && (await actionOf(await parentOf(ref))) === 'click';
