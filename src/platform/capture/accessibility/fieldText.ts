import { ask, type Ref, read } from './bus';
import { CHILD } from './names';
import { ROLE } from './roles';
import { isGtk4, nameOf, toolkitOf } from './tree';
import { visibleControls } from './visibleControls';
import { textOfParts } from './webText';

/** Longer texts are documents, not something a person types as one step. */
const LONGEST_FIELD = 20_000;
const MOST_READINGS = 5;

/** Null for a long document. */
export async function textOf(ref: Ref, readings = MOST_READINGS): Promise<string | null> {
  const length = await read<number>(ref, 'Text.CharacterCount');
  if (length > LONGEST_FIELD) return null;
  const gtk4 = await isGtk4(ref);
  const text = await ask<string>(ref, 'Text.GetText', 'ii', 0, gtk4 ? length : -1);
  // Letters that came between the two questions would be missing. A terminal may never come to rest.
  const isLast = !gtk4 || readings === 1 || (await read<number>(ref, 'Text.CharacterCount')) === length;
  if (!isLast) return textOf(ref, readings - 1);
  if (!text.includes(CHILD)) return text;
  if ((await toolkitOf(ref)) === 'Gecko') return textOfParts(ref, text);
  const parts = await visibleControls(ref, { roles: [ROLE.static] });
  return (await Promise.all(parts.map(nameOf))).join('\n');
}
