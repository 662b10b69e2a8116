// Fields show a × on each tag in them, which takes that away. Many libraries hide it from readers.
import type { PhysicalPoint } from '../../types';
import { holds, inset } from '../rects';
import { inkIn } from '../screen/ink';
import { ask, type Ref } from './bus';
import { extentsOf, textOffsetAt } from './extents';
import { FIELD_ROLES, hasState, STATE } from './roles';
import { childrenOf, ofRoles, statesOf } from './tree';
import { controlsIn } from './webControls';

/** Between the text of a tag and the middle of its ×. */
const FURTHEST = 20;
/** At the end of a field, for the buttons that open or empty it. */
const END = 40;

/** Whether a click at this point of a field or the frame around it means the × of a tag. */
export async function isOnCross(hit: Ref, field: Ref, at: PhysicalPoint, point: PhysicalPoint) {
  if (hasState(await statesOf(hit), STATE.editable)) return false;
  if ((await ofRoles(await controlsIn(field), FIELD_ROLES)).length === 0) return false;
  const offset = Math.max(0, await textOffsetAt(hit, at).catch(() => 0));
  const sign = await ask<string>(hit, 'Text.GetText', 'ii', offset, offset + 1).catch(() => '');
  if (/[×✕✖]/.test(sign)) return true;
  const { x, width } = await extentsOf(field);
  const texts = await Promise.all((await childrenOf(hit)).map(extentsOf));
  const isBehind = texts.some((text) => holds({ ...text, x: text.x + text.width, width: FURTHEST }, at));
  const spot = inset({ ...point, width: 0, height: 0 }, -4);
  return isBehind && at.x < x + width - END && inkIn(spot)(spot);
}
