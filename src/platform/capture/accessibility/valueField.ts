// Libraries draw what is chosen with a drop-down list as a text beside its field, which has room for the caret alone.

import type { PhysicalRect } from '../../types';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { rolesOf } from './roles';
import { attributesOf, childCountOf, childrenOf, isNothing, ofRoles, opensPopup, parentOf } from './tree';
import { firstOfRoles } from './webControls';
import { isUnseen } from './webText';

/** With all that is chosen. */
const MOST_PARTS = 30;
const HIGHEST_ABOVE = 4;
/** With two lines of what is chosen. */
const HIGHEST_BOX = 80;
const DEEPEST = 2;

export const isMereCaret = (field: PhysicalRect) => isUnseen(field) || field.width < 0.75 * field.height;

/** The field of such a list, in the part of the page that shows what is chosen or is a frame around nothing else. */
export async function valueFieldIn(part: Ref, depth = 0): Promise<Ref | null> {
  if ((await childCountOf(part)) > MOST_PARTS) return null;
  const children = await childrenOf(part);
  if (children.length === 1) return depth < DEEPEST ? valueFieldIn(children[0]!, depth + 1) : null;
  const parts = await Promise.all(children.map(hiddenIn));
  const [field, another] = await ofRoles(parts, rolesOf('ComboBox'));
  if (!field || another) return null;
  return !children.includes(field) || isMereCaret(await extentsOf(field)) ? field : null;
}

/** Some put a part around the field that is hardly wider. */
async function hiddenIn(part: Ref): Promise<Ref> {
  const isHidden = isMereCaret(await extentsOf(part)) && (await childCountOf(part)) === 1;
  return isHidden ? (await childrenOf(part))[0]! : part;
}

/** The part of such a list that a click on its value means. */
export async function valueBoxAround(hit: Ref): Promise<Ref | null> {
  let above = hit;
  for (let step = 0; step < HIGHEST_ABOVE && !isNothing(above); step++) {
    if ((await extentsOf(above)).height > HIGHEST_BOX) return null;
    if (await valueFieldIn(above)) return above;
    above = await parentOf(above);
  }
  return null;
}

/** Whether this list is a drop-down list of which only the value shows: its entries are hidden or stand elsewhere. */
export async function isClosedList(list: Ref): Promise<boolean> {
  if (await opensPopup(list)) return true;
  const [about, { height }] = await Promise.all([attributesOf(list), extentsOf(list)]);
  if (about['xml-roles'] !== 'listbox' || height > HIGHEST_BOX) return false;
  return (await firstOfRoles(list, rolesOf('ListItem'))).length === 0;
}
