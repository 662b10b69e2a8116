// Lists that tell a heading as a part of the first entry below it, as agendas do with their days.
import type { PhysicalPoint } from '../../types';
import type { Ref } from './bus';
import { extentsOf, textExtents } from './extents';
import { CHILD } from './names';
import { ROLE } from './roles';
import { attributesOf, childCountOf, childrenOf, parentOf, roleOf, toolkitOf } from './tree';
import { lookOf, ownText } from './webText';

/** The ground of a heading reaches beyond its letters, unlike that of a name with the searched words marked. */
const LEAST_PADDING = 3;

/**
 * What a click below the heading means: the list, where that is bare text and no part of its own. The name of an entry
 * with a remark below it has no ground of its own. Chromium does not tell at once where texts stand.
 */
export async function partBelowHeading(entry: Ref, at: PhysicalPoint): Promise<Ref | null> {
  const [about, count, toolkit] = await Promise.all([
    attributesOf(entry),
    childCountOf(entry),
    toolkitOf(entry),
  ]);
  if (about['xml-roles'] === 'row') return cellBelowHeading(entry, at);
  if (toolkit !== 'Gecko' || about['xml-roles'] !== 'option' || count > 2) return null;
  const [text, children] = await Promise.all([ownText(entry), childrenOf(entry)]);
  if (text.split(/(\ufffc)/).filter(Boolean).length > 2) return null;
  // There need not be a box around either.
  const heading = text.startsWith(CHILD) ? children[0]! : entry;
  const part = text.endsWith(CHILD) ? children.at(-1) : undefined;
  const end = text.length - 1;
  const [own, around, line, place] = await Promise.all([
    lookOf(heading),
    lookOf(entry, end),
    textExtents(heading, 0, 1),
    part ? extentsOf(part) : textExtents(entry, end, text.length),
  ]);
  const gap = place.y - line.y - line.height;
  const isBelow = gap >= LEAST_PADDING && at.y > place.y - gap / 2;
  return isBelow && own['bg-color'] !== around['bg-color'] ? (part ?? parentOf(entry)) : null;
}

/** The first cell stands for its row where a heading comes before it. */
async function cellBelowHeading(row: Ref, at: PhysicalPoint): Promise<Ref | null> {
  const [heading, cell] = await childrenOf(row);
  if (!heading || !cell || (await roleOf(heading)) !== ROLE.heading) return null;
  const { y, height } = await extentsOf(heading);
  return at.y > y + height ? cell : null;
}
