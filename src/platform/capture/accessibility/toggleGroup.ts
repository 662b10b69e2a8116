import type { PhysicalPoint } from '../../types';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { BOX_ROLES } from './roles';
import { childCountOf, childrenOf, nameOf, ofRoles, parentOf, roleOf } from './tree';
import { isUnseen, lookOf } from './webText';

const MOST_BOXES = 8;
const MOST_PARTS = 3;
const LEAST_PADDING = 5;
/** Around the place where one label seems to end and the next one to begin. */
const UNSURE = 8;
const PIXELS_PER_POINT = 4 / 3;
const HIGHEST_LABEL = 60;
/** Of a label with room around its text, and in front of it for the picture of a box. */
const PADDING = 40;
const WIDEST_LETTER = 11;

/** In shares of the size of the letters. */
const widthOf = (letter: string) =>
  /[\sfijlrtI.,:;'!|()]/.test(letter) ? 0.3 : /[mwA-Z]/.test(letter) ? 0.72 : 0.54;
const lengthOf = (text: string) => Array.from(text).reduce((sum, letter) => sum + widthOf(letter), 0);

/** About how wide a text is in this part of a page; not a number where that tells nothing of its letters. */
export async function textWidthIn(part: Ref): Promise<(text: string) => number> {
  const { size = '' } = await lookOf(part);
  const letter = Number.parseFloat(size) * PIXELS_PER_POINT;
  return (text) => lengthOf(text) * letter;
}

/**
 * Some pages make a row of buttons out of the labels of hidden boxes. Chromium tells nothing of the labels, and of the
 * boxes that they all stand in the same corner. But the labels fill the row with equal room around their texts.
 */
export async function toggleAt(group: Ref, at: PhysicalPoint): Promise<Ref | null> {
  const count = await childCountOf(group);
  if (count < 2 || count > MOST_BOXES) return null;
  const boxes = await childrenOf(group);
  const [row, ...places] = await Promise.all([group, ...boxes].map(extentsOf));
  const [corner] = places;
  if (!places.every(({ x, y }) => x === corner!.x && y === corner!.y)) return null;
  const [roles, names] = await Promise.all([Promise.all(boxes.map(roleOf)), Promise.all(boxes.map(nameOf))]);
  if (!roles.every((role) => BOX_ROLES.includes(role)) || names.includes('')) return null;
  const texts = names.map(await textWidthIn(group));
  const room = (row!.width - texts.reduce((sum, text) => sum + text, 0)) / count;
  if (!(room >= 2 * LEAST_PADDING)) return null;
  let end = row!.x;
  for (const [index, text] of texts.entries()) {
    const start = end;
    end += text + room;
    if (at.x >= start + (index && UNSURE) && at.x < end - UNSURE) return boxes[index]!;
  }
  return null;
}

/**
 * The only box in a part of the page, where it does not show: its label, of which Chromium tells nothing either, is drawn
 * in its place.
 */
export async function hiddenBoxAt(hit: Ref, at: PhysicalPoint): Promise<Ref | null> {
  const part = (await childCountOf(hit)) > 0 ? hit : await parentOf(hit);
  const [count, place] = await Promise.all([childCountOf(part), extentsOf(part)]);
  if (count > MOST_PARTS || place.height > HIGHEST_LABEL) return null;
  const [box, another] = await ofRoles(await childrenOf(part), BOX_ROLES);
  if (!box || another) return null;
  const [bounds, name] = await Promise.all([extentsOf(box), nameOf(box)]);
  const isWithin = at.x < bounds.x + PADDING + name.length * WIDEST_LETTER;
  return isUnseen(bounds) && name && isWithin ? box : null;
}
