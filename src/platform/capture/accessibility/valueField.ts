// Libraries draw what is chosen with a drop-down list as a text over its field, or beside one with room for the caret alone.

import type { PhysicalRect } from '../../types';
import { centerOf, holds } from '../rects';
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
  const [whole, ...places] = await Promise.all([part, ...children].map(extentsOf));
  const fields = children.length > 1 ? await Promise.all(children.map(dropDownIn)) : [];
  const [field, another] = fields.filter((one) => one !== null);
  if (another) return null;
  if (!field) {
    // There may be icons beside it.
    const [inner, other] = children.filter((_, index) => places[index]!.width > whole!.width / 2);
    return inner && !other && depth < DEEPEST ? valueFieldIn(inner, depth + 1) : null;
  }
  const own = places[fields.indexOf(field)]!;
  const isOver = (place: PhysicalRect) => holds(place, centerOf(own)) || holds(own, centerOf(place));
  return isMereCaret(own) || places.some((place) => place !== own && isOver(place)) ? field : null;
}

/** Some put a part around the field. */
async function dropDownIn(part: Ref): Promise<Ref | null> {
  const inner = (await childCountOf(part)) === 1 ? await childrenOf(part) : [];
  return (await ofRoles([part, ...inner], rolesOf('ComboBox')))[0] ?? null;
}

/** The part of such a list that a click on its value means. */
export async function valueBoxAround(hit: Ref): Promise<Ref | null> {
  const middle = centerOf(await extentsOf(hit));
  let above = hit;
  for (let step = 0; step < HIGHEST_ABOVE && !isNothing(above); step++) {
    const place = await extentsOf(above);
    // The entries of an open list may be told in it too.
    if (place.height > HIGHEST_BOX || !holds(place, middle)) return null;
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
