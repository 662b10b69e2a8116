import type { Ref } from './bus';
import { captionOf } from './caption';
import { extentsOf } from './extents';
import { drawnTooltip, heldText, hintOf, outerName, ownName, tiedLabel, writtenIn } from './ownWord';
import { BOX_TYPES, FIELD_TYPES, hasState, ROLE, SHOWING_TEXT, STATE } from './roles';
import { textIn, textsOf } from './shownWords';
import { toolkitOf } from './toolkit';
import { attributesOf, childOf, indexOf, isNothing, parentOf, statesOf } from './tree';
import { isSymbol } from './words';

type Source = (ref: Ref, controlType: string) => Promise<string>;

/** What is higher holds more than a word that names it. */
const HIGHEST_LINE = 50;
/** What a box ticks stands behind it. */
const CELLS_BESIDE = [1, 2, 3, -3, -2, -1];

/** Where the label is not tied to its field, Firefox names that after its hint, and does not tell. */
const looseLabel: Source = async (ref, controlType) => {
  const about = await attributesOf(ref);
  return about.tag && !about['name-from'] ? captionOf(ref, controlType, [ROLE.label]) : '';
};

/** Pages make buttons and fields out of plain boxes, and put icons beside the text. */
const lineIn: Source = async (ref, controlType) => {
  const bounds = await extentsOf(ref);
  if (bounds.height > HIGHEST_LINE) return '';
  const text = await textIn(ref);
  if (text || !(await toolkitOf(ref)).hasPages) return text;
  const texts = (await textsOf({ control: ref, bounds })).filter(({ text }) => !isSymbol(text));
  if (texts.length === 1) return texts[0]!.text;
  return hasState(await statesOf(ref), STATE.focusable) ? captionOf(ref, controlType) : '';
};

/** The check boxes and pictures of a list are cells without a text, and so are empty ones. */
const wordInRow: Source = async (cell, controlType) => {
  const [row, index, own] = await Promise.all([parentOf(cell), indexOf(cell), extentsOf(cell)]);
  for (const step of CELLS_BESIDE) {
    const beside = index + step >= 0 ? await childOf(row, index + step).catch(() => null) : null;
    if (!beside || isNothing(beside) || (await extentsOf(beside)).y !== own.y) continue;
    const word = (await ownName(beside, controlType)) || (await heldText(beside));
    if (/\p{L}/u.test(word)) return word;
  }
  return '';
};

/** The program's own word comes first, then the caption that people read beside the control, then a hint. */
function sourcesFor(controlType: string): Source[] {
  // What a field holds is its value.
  if (FIELD_TYPES.includes(controlType))
    return [tiedLabel, looseLabel, ownName, outerName, captionOf, hintOf];
  if (BOX_TYPES.includes(controlType)) return [ownName, tiedLabel, heldText, captionOf, hintOf];
  if (controlType === 'Button') return [ownName, tiedLabel, heldText, hintOf, captionOf];
  if (controlType === 'DataItem') return [ownName, heldText, wordInRow];
  if (SHOWING_TEXT.includes(controlType)) return [ownName, tiedLabel, heldText, hintOf];
  return [ownName, tiedLabel, lineIn];
}

/** What a person calls a control; empty where nothing tells. */
export async function labelOf(ref: Ref, controlType: string): Promise<string> {
  // What somebody wrote is no name, whoever repeats it.
  const value = FIELD_TYPES.includes(controlType) ? await writtenIn(ref) : '';
  for (const source of sourcesFor(controlType)) {
    const label = await source(ref, controlType).catch(() => '');
    if (!label || label === value) continue;
    // Pages draw pictures with characters, which a tooltip puts in words.
    const isPicture = isSymbol(label) && (await toolkitOf(ref)).hasPages;
    return (isPicture && (await hintOf(ref))) || label;
  }
  return drawnTooltip(ref).catch(() => '');
}
