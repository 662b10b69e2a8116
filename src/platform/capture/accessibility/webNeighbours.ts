// What stands beside a part of a web page.
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { ancestorsOf, attributesOf, siblingOf } from './tree';
import type { Side, Text } from './webCaptionPlace';
import { isUnseen } from './webText';

const HIGHEST_AROUND = 7;
/** How many siblings before or after a field may be its caption. */
const NEIGHBOURS = 5;

/** What shows on this side of a part of the page, the nearest first. */
export async function neighboursOf(inner: Ref, side: Side): Promise<Text[]> {
  const after = Array.from({ length: NEIGHBOURS }, (_, step) => step + 1);
  const before = after.map((step) => -step);
  // A label can come after its field and be moved above it.
  const near = { after, before, label: [...before, ...after] }[side];
  const texts = near.map(async (step) => {
    const child = await siblingOf(inner, step);
    return child ? [{ child, place: await extentsOf(child) }] : [];
  });
  return (await Promise.all(texts)).flat().filter(({ place }) => !isUnseen(place));
}

/** The nearest element of one of these kinds around a part of the page. */
export async function elementAround(part: Ref, ...tags: readonly string[]): Promise<Ref | null> {
  for await (const above of ancestorsOf(part, HIGHEST_AROUND))
    if (tags.includes((await attributesOf(above)).tag ?? '')) return above;
  return null;
}
