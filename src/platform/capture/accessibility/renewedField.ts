import { centerOf, holds } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import type { Field } from './field';
import { ownName } from './ownName';
import { toScreen } from './placement';
import { controlTypeOf } from './roles';
import { isAlive, roleOf } from './tree';

/** Whether a control has taken the place of a field that is gone: some pages build theirs anew with every letter. */
export async function isRenewed({ element, placement }: Field, holder: Ref, control: Ref): Promise<boolean> {
  const [isStill, role, name, told] = await Promise.all([
    isAlive(holder),
    roleOf(control),
    ownName(control),
    extentsOf(control),
  ]);
  // The next question of an assistant stands in the same place.
  const isAlike = controlTypeOf(role) === element.controlType && [name, ''].includes(element.name);
  return !isStill && isAlike && holds(element.bounds, centerOf(toScreen(placement, told)));
}
