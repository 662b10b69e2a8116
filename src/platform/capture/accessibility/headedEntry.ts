// Lists that tell a heading as a part of the first entry below it, as agendas do with their days.
import type { PhysicalPoint } from '../../types';
import type { Ref } from './bus';
import { extentsOf, textExtents } from './extents';
import { CHILD } from './names';
import { attributesOf, childCountOf, childrenOf, toolkitOf } from './tree';
import { lookOf, ownText } from './webText';

/** The ground of a heading reaches beyond its letters, unlike that of a name with the searched words marked. */
const LEAST_PADDING = 3;

/**
 * What a click below the heading means. The name of an entry with a remark below it has no ground of its own. Chromium
 * does not tell at once where texts stand.
 */
export async function partBelowHeading(entry: Ref, at: PhysicalPoint): Promise<Ref | null> {
  if ((await toolkitOf(entry)) !== 'Gecko') return null;
  const [about, count] = await Promise.all([attributesOf(entry), childCountOf(entry)]);
  if (about['xml-roles'] !== 'option' || count === 0 || count > 2) return null;
  const [text, children] = await Promise.all([ownText(entry), childrenOf(entry)]);
  // There need not be a box around the heading.
  const [heading, part, another] = text.startsWith(CHILD) ? children : [entry, ...children];
  if (!heading || !part || another) return null;
  const [own, around, line, place] = await Promise.all([
    lookOf(heading),
    lookOf(entry, text.lastIndexOf(CHILD)),
    textExtents(heading, 0, 1),
    extentsOf(part),
  ]);
  const gap = place.y - line.y - line.height;
  const isBelow = gap >= LEAST_PADDING && at.y > place.y - gap / 2;
  return isBelow && own['bg-color'] !== around['bg-color'] ? part : null;
}
