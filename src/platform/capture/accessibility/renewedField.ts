import type { PhysicalRect } from '../../types';
import { centerOf, difference, holds } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import type { Field } from './field';
import { ownName } from './ownName';
import { toScreen } from './placement';
import { controlTypeOf } from './roles';
import { isAlive, roleOf } from './tree';

/** Boxes may stand at fractions of a pixel. */
const MOST_UNEVEN = 4;

/** A code has a box for each letter, and its page moves the keyboard on from one to the next. */
export function isNextBox(box: PhysicalRect, next: PhysicalRect): boolean {
  const { x, width, height } = box;
  const isNear = next.x >= x + width && next.x < x + 2 * width;
  return isNear && width < 2 * height && difference({ ...next, x }, box) <= MOST_UNEVEN;
}

/**
 * Whether a control has taken the place of a field that is gone, or goes on with it: some pages build theirs anew with
 * every letter.
 */
export async function isRenewed(
  { element, placement, followed }: Field,
  holder: Ref,
  control: Ref,
  /** Rather than by a click. */
  isByItself: boolean,
): Promise<boolean> {
  const [isStill, role, name, told] = await Promise.all([
    isAlive(holder),
    roleOf(control),
    ownName(control),
    extentsOf(control),
  ]);
  if (controlTypeOf(role) !== element.controlType) return false;
  const bounds = toScreen(placement, told);
  if (isStill) return isByItself && followed?.text.length === 1 && isNextBox(element.bounds, bounds);
  // The next question of an assistant stands in the same place.
  return [name, ''].includes(element.name) && holds(element.bounds, centerOf(bounds));
}
