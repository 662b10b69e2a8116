// Tells the drop-down lists that pages draw out of plain parts from buttons and links, which can follow a label too.
import type { PhysicalRect } from '../../types';
import type { Ref } from './bus';
import { extentsOf, textExtents } from './extents';
import { isSymbol } from './names';
import { controlTypeOf, ROLE } from './roles';
import { childCountOf, childrenOf, roleOf } from './tree';
import { controlsIn } from './webControls';
import { ownText, shownBlocks } from './webText';

const MOST_PARTS = 5;
const DEEPEST = 4;
const ROOM_FOR_ARROW = 12;
const ARROW = /[▾▼▿⏷⌄˅∨]\s*$/u;

/** Where the letters of the first text in a part of a page stand. */
async function lettersIn(part: Ref, depth = 0): Promise<PhysicalRect | null> {
  const [text, count, role] = await Promise.all([ownText(part), childCountOf(part), roleOf(part)]);
  if (role === ROLE.static) return extentsOf(part);
  if (count === 0) return /[\p{L}\p{N}]/u.test(text) ? textExtents(part, 0, text.trimEnd().length) : null;
  if (count > MOST_PARTS || depth === DEEPEST) return null;
  for (const child of await childrenOf(part)) {
    const letters = await lettersIn(child, depth + 1);
    if (letters) return letters;
  }
  return null;
}

/** A value stands at the left, with room for an arrow behind it; the words of a button have as much on either side. */
export async function isDrawnDropDown(part: Ref): Promise<boolean> {
  const [letters, box, text, blocks] = await Promise.all([
    lettersIn(part),
    extentsOf(part),
    ownText(part),
    shownBlocks(part),
  ]);
  if (!letters || blocks.filter((block) => !isSymbol(block)).length > 1) return false;
  // An entry may have an icon at its end that does something else.
  const roles = await Promise.all((await controlsIn(part)).map(roleOf));
  if (roles.some((role) => controlTypeOf(role) === 'Hyperlink')) return false;
  const roomAfter = box.x + box.width - letters.x - letters.width;
  return ARROW.test(text) || roomAfter >= letters.x - box.x + ROOM_FOR_ARROW;
}
