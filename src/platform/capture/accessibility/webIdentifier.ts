// Finds how a web page writes what it tells as an identifier: "Editor: Font Size" for "editor.fontSize".
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { lettersOf } from './names';
import { ancestorsOf } from './tree';
import { shownBlocks } from './webText';

const JOINED = /^[a-z]\w*(?:[.-]\w+)+$/;
/** Of a setting with an explanation. */
const HIGHEST = 400;
const MOST_PARTS = 6;

export async function asWritten(ref: Ref, name: string): Promise<string> {
  const isWritten = (text: string) => lettersOf(text) === lettersOf(name);
  // The name of a file looks like an identifier too, but is a text of its own.
  if (!JOINED.test(name) || (await shownBlocks(ref)).some(isWritten)) return name;
  for await (const part of ancestorsOf(ref, MOST_PARTS)) {
    if ((await extentsOf(part)).height > HIGHEST) break;
    const text = (await shownBlocks(part)).find(isWritten);
    if (text) return text;
  }
  return name;
}
