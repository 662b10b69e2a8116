// Finds how a web page writes what it tells as an identifier: "Editor: Font Size" for "editor.fontSize".
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { lettersOf } from './names';
import { isNothing, parentOf } from './tree';
import { shownBlocks } from './webText';

const JOINED = /^[a-z]\w*(?:[.-]\w+)+$/;
/** Of a setting with an explanation. */
const HIGHEST = 400;
const MOST_PARTS = 6;

export async function asWritten(ref: Ref, name: string): Promise<string> {
  let part = ref;
  for (let step = 0; JOINED.test(name) && step < MOST_PARTS; step++) {
    part = await parentOf(part);
    if (isNothing(part) || (await extentsOf(part)).height > HIGHEST) break;
    const text = (await shownBlocks(part)).find((block) => lettersOf(block) === lettersOf(name));
    if (text) return text;
  }
  return name;
}
