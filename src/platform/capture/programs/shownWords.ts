// What controls and the texts between them say to people.
import type { PlacedText } from '../types';
import { ask, type Ref, read } from './bus';
import { textExtents } from './extents';
import { CELL_TYPES, ROLE, rolesOf } from './roles';
import { toolkitOf } from './toolkit';
import { nameOf } from './tree';
import type { PlacedControl } from './visibleControls';
import { tidy } from './words';

const TEXT_ROLES: readonly number[] = [ROLE.label, ROLE.static, ROLE.heading, ROLE.paragraph];
const TEXT_HOLDERS = [...TEXT_ROLES, ...['DataItem', 'Group', 'HeaderItem'].flatMap(rolesOf)];

const LONGEST_TEXT = 100;

/** A part's name without what its toolkit only made up. */
export async function wordOf(ref: Ref, controlType = 'Text'): Promise<string> {
  const [name, { wordIn }] = await Promise.all([nameOf(ref), toolkitOf(ref)]);
  const word = await wordIn(name, ref, controlType);
  // What follows the first line of an entry explains it.
  return tidy(CELL_TYPES.includes(controlType) ? word.split('\n')[0]! : word);
}

/** Empty for a long one, and where other controls stand in it. */
export async function textIn(ref: Ref): Promise<string> {
  const length = await read<number>(ref, 'Text.CharacterCount').catch(() => 0);
  if (length === 0 || length > LONGEST_TEXT) return '';
  const text = await ask<string>(ref, 'Text.GetText', 'ii', 0, length).catch(() => '');
  return text.includes('\ufffc') ? '' : tidy(text);
}

/** The roles of parts that have texts in this program. */
export const textRolesIn = async (program: Ref) =>
  (await toolkitOf(program)).hasTextParts ? TEXT_ROLES : TEXT_HOLDERS;

/** What such a part shows itself. */
export async function textsOf({ control, bounds }: PlacedControl): Promise<PlacedText[]> {
  const { hasTextParts } = await toolkitOf(control);
  return hasTextParts ? [{ text: await wordOf(control), bounds }] : bareTexts(control);
}

/** Firefox tells bare text only as that of the part around it, with a sign for each part in between. */
async function bareTexts(holder: Ref): Promise<PlacedText[]> {
  const length = await read<number>(holder, 'Text.CharacterCount').catch(() => 0);
  const text = length > 0 && length < 1000 ? await ask<string>(holder, 'Text.GetText', 'ii', 0, length) : '';
  const lines = [...text.matchAll(/[^\s\ufffc](?:[^\n\ufffc]*[^\s\ufffc])?/g)];
  return Promise.all(
    lines.map(async ({ 0: line, index }) => ({
      text: tidy(line),
      bounds: await textExtents(holder, index, index + line.length),
    })),
  );
}
