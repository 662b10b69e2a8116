// Pages draw more of a control than the part that tells of it.
import { covers, growRect, rectsIntersect } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import { matching } from '../matching';
import type { Ref } from './bus';
import { drawnExtentsOf, extentsOf, HIGHEST_INPUT, ROOM_BESIDE, relatedTo } from './extents';
import { BOX_TYPES, controlTypeOf, INTERACTIVE_ROLES, rolesOf, STATE } from './roles';
import { toolkitOf } from './toolkit';
import { ancestorsOf, matchesIn, nextOf, roleOf } from './tree';

const HIGHEST_FIELD = 3;
const NARROWEST_ICON = 12;
/** They are no part of a field that they stand beside. */
const OTHERS = [...INTERACTIVE_ROLES, ...rolesOf('Text')];
const MOST_OTHERS = 8;

/** With the arrow or the eye at the end of a field, and the button that lies over a box to tick. */
export async function wholeExtentsOf(ref: Ref): Promise<PhysicalRect> {
  const [{ hasPages }, role, input] = await Promise.all([toolkitOf(ref), roleOf(ref), drawnExtentsOf(ref)]);
  const type = controlTypeOf(role);
  const isField = type === 'ComboBox' || type === 'Edit';
  if (!hasPages || !(isField || BOX_TYPES.includes(type))) return input;
  const whole = await (isField ? fieldAround(ref, input) : buttonOver(ref, input)).catch(() => null);
  return whole && whole.height <= HIGHEST_INPUT ? whole : input;
}

async function fieldAround(ref: Ref, input: PhysicalRect): Promise<PhysicalRect | null> {
  for await (const above of ancestorsOf(ref, HIGHEST_FIELD)) {
    // A cell is as wide as its column.
    if (controlTypeOf(await roleOf(above)) === 'DataItem') return null;
    const around = await extentsOf(above);
    if (!covers(around, input) || around.width > input.width + ROOM_BESIDE) return null;
    const [before, behind] = [input.x - around.x, around.x + around.width - input.x - input.width];
    // Padding is the same on both sides.
    if (Math.abs(before - behind) < NARROWEST_ICON) continue;
    const parts = await matchesIn(above, { states: [STATE.showing], roles: OTHERS, limit: MOST_OTHERS });
    const others = await matching(parts, async (part) => !covers(input, await extentsOf(part)));
    return others.length === 0 ? around : null;
  }
  return null;
}

async function buttonOver(ref: Ref, box: PhysicalRect): Promise<PhysicalRect | null> {
  const [[label], next] = await Promise.all([relatedTo(ref, 'labelledBy'), nextOf(ref)]);
  if (!label || !next) return null;
  const above = await extentsOf(next);
  // The text beside a box leaves it free but for a rounded pixel, and what fills it draws the box itself.
  return rectsIntersect(above, growRect(box, -1)) && !covers(box, above) ? extentsOf(label) : null;
}
