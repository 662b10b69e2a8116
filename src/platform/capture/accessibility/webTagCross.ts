// Fields show a × on each tag in them, which takes that away. Many libraries hide it from readers.
import type { PhysicalPoint } from '../../types';
import { inkIn } from '../ink';
import { ask, type Ref } from './bus';
import { extentsOf, textOffsetAt } from './extents';
import { FIELD_ROLES, hasState, STATE } from './roles';
import { childCountOf, childrenOf, ofRoles, statesOf, toolkitOf } from './tree';
import { controlsIn } from './webControls';
import { ownText } from './webText';

const MOST_TAGS = 30;
/** Between the text of a tag and the middle of its ×. */
const FURTHEST = 20;
/** At the end of a field, for the buttons that open or empty it. */
const END = 40;
const SIZE = 8;

/** Whether a click at this point of a field or the frame around it means the × of a tag. */
export async function isOnCross(hit: Ref, field: Ref, at: PhysicalPoint, point: PhysicalPoint) {
  if (hasState(await statesOf(hit), STATE.editable)) return false;
  if ((await ofRoles(await controlsIn(field), FIELD_ROLES)).length === 0) return false;
  if (/^[×✕✖]$/.test(await signAt(hit, at))) return true;
  const { x, width } = await extentsOf(field);
  if (x + width - at.x < END || (await childCountOf(hit)) > MOST_TAGS) return false;
  const texts = await Promise.all((await childrenOf(hit)).map(extentsOf));
  const isBehind = texts.some((text) => {
    const gap = at.x - text.x - text.width;
    return gap > 0 && gap <= FURTHEST && at.y > text.y && at.y < text.y + text.height;
  });
  const spot = { x: point.x - SIZE / 2, y: point.y - SIZE / 2, width: SIZE, height: SIZE };
  return isBehind && inkIn(spot)(spot);
}

/** Chromium tells no places of letters, but has a node for each text. */
async function signAt(hit: Ref, at: PhysicalPoint): Promise<string> {
  if ((await toolkitOf(hit)) !== 'Gecko') return (await ownText(hit)).trim();
  const offset = await textOffsetAt(hit, at);
  return offset < 0 ? '' : ask<string>(hit, 'Text.GetText', 'ii', offset, offset + 1);
}
