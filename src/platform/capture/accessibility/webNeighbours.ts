// What stands beside a part of a web page.
import { ask, type Ref } from './bus';
import { extentsOf } from './extents';
import { attributesOf, childCountOf, isNothing, parentOf } from './tree';
import type { Side, Text } from './webCaptionPlace';
import { isUnseen } from './webText';

const HIGHEST_AROUND = 7;
/** How many siblings before or after a field may be its caption. */
const NEIGHBOURS = 5;

/** What shows on this side of a part of the page, the nearest first. */
export async function neighboursOf(outer: Ref, inner: Ref, side: Side): Promise<Text[]> {
  const [count, index] = await Promise.all([
    childCountOf(outer),
    ask<number>(inner, 'Accessible.GetIndexInParent'),
  ]);
  const steps = Array.from({ length: NEIGHBOURS }, (_, step) => step + 1);
  const after = steps.map((step) => index + step);
  // A label can come after its field and be moved above it.
  const before = steps.map((step) => index - step);
  const near = { after, before, label: [...before, ...after] }[side];
  const texts = near
    .filter((at) => at >= 0 && at < count)
    .map(async (at) => {
      const child = await ask<Ref>(outer, 'Accessible.GetChildAtIndex', 'i', at);
      return { child, place: await extentsOf(child) };
    });
  return (await Promise.all(texts)).filter(({ place }) => !isUnseen(place));
}

/** The nearest element of one of these kinds around a part of the page. */
export async function elementAround(part: Ref, ...tags: readonly string[]): Promise<Ref | null> {
  let above = part;
  for (let step = 0; step < HIGHEST_AROUND; step++) {
    above = await parentOf(above);
    if (isNothing(above)) return null;
    if (tags.includes((await attributesOf(above)).tag ?? '')) return above;
  }
  return null;
}
