// The hints that fields of web pages show while they are empty.
import { centerOf, holds } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { isExample, suitsAnyField, tidy, wordsOf } from './names';
import { controlTypeOf, isTextField } from './roles';
import { attributesOf, nameOf, parentOf, roleOf, siblingOf, statesOf } from './tree';
import { controlsIn } from './webControls';
import type { Source } from './webReaders';
import { isUnseen, lookOf, ownText, shownBlocks } from './webText';

const HIGHEST_BODY = 2;
/** Of the name of a field. */
const MOST_WORDS = 5;
/** What a drop-down says before something is chosen. */
const CHOOSE = /^(?:please )?(?:choose|select)(?:\.{3}|…)?$/i;

/** Whether a name is a hint that does not show, as something is chosen. Firefox doesn't tell where names are from. */
export async function isCoveredHint(ref: Ref, name: string): Promise<boolean> {
  const [{ 'name-from': from }, told, value, states] = await Promise.all([
    attributesOf(ref),
    nameOf(ref),
    ownText(ref),
    statesOf(ref),
  ]);
  const isHint = from ? from === 'placeholder' && tidy(told) === name : CHOOSE.test(name);
  return isHint && value !== '' && value !== name && !isTextField(states);
}

/** Chromium tells it as the name where there is no other. */
export async function placeholderOf(ref: Ref): Promise<string> {
  const about = await attributesOf(ref);
  const told = about.placeholder ?? about['placeholder-text'] ?? '';
  return tidy(about['name-from'] === 'placeholder' ? await nameOf(ref) : told);
}

/**
 * Whether a field has no name but its hint or its tooltip. Firefox doesn't tell where names are from, but many words
 * explain something.
 */
export async function isNamedByHint(ref: Ref): Promise<boolean> {
  const { 'name-from': from, 'placeholder-text': hint } = await attributesOf(ref);
  if (from) return ['placeholder', 'tooltip'].includes(from);
  return hint !== undefined && wordsOf(await nameOf(ref)).length > MOST_WORDS;
}

/** Firefox tells the hint of a field only where its name is another. */
export async function isNamedByPage(ref: Ref): Promise<boolean> {
  const [{ 'name-from': from, 'placeholder-text': hint }, name] = await Promise.all([
    attributesOf(ref),
    nameOf(ref),
  ]);
  if (!name || suitsAnyField(name)) return false;
  if (from) return from === 'attribute';
  return !(hint === undefined ? await mayShowHint(ref) : await isNamedByHint(ref));
}

/** In Firefox, the name of a field can be its hint. */
export async function mayShowHint(ref: Ref): Promise<boolean> {
  const [{ 'name-from': from }, hint, name, role] = await Promise.all([
    attributesOf(ref),
    placeholderOf(ref),
    nameOf(ref),
    roleOf(ref),
  ]);
  return hint !== '' || (!from && name !== '' && controlTypeOf(role) === 'Edit');
}

/** What a field shows says more than its tooltip, unless that is an example. */
export const hint: Source = async (ref) => {
  const [shown, name] = await Promise.all([placeholderOf(ref), nameOf(ref)]);
  return isExample(shown) && name && tidy(name) !== shown ? '' : shown;
};

/**
 * Some pages draw the hint of an empty field as a text of their own, which lies over it. It moves up when something is
 * written there.
 */
export async function hintOver(ref: Ref): Promise<string> {
  const [field, text] = await Promise.all([extentsOf(ref), ownText(ref)]);
  const lowest = tidy(text) ? centerOf(field).y : Infinity;
  let inner = ref;
  for (let step = 0; step < HIGHEST_BODY; step++) {
    for (const beside of await Promise.all([-1, 1].map((step) => siblingOf(inner, step)))) {
      if (!beside) continue;
      const place = await extentsOf(beside);
      const isOver =
        !isUnseen(place) &&
        holds(field, centerOf(place)) &&
        place.y + place.height <= lowest &&
        (await controlsIn(beside)).length === 0;
      const hint = isOver && !(await isValueOf(ref, beside)) ? (await shownBlocks(beside))[0] : '';
      if (hint && /\p{L}/u.test(hint)) return hint;
    }
    inner = await parentOf(inner);
  }
  return '';
}

/** Drop-down lists that can be searched draw their value in the same way, but not as pale as a hint. */
async function isValueOf(field: Ref, text: Ref): Promise<boolean> {
  if (controlTypeOf(await roleOf(field)) !== 'ComboBox') return false;
  const [own, other] = await Promise.all([lookOf(field), lookOf(text)]);
  return own['fg-color'] === other['fg-color'];
}
