// Names the check boxes and radio buttons of web pages.
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { CHILD, tidy } from './names';
import { BOX_ROLES, BOX_TYPES, controlTypeOf } from './roles';
import { childCountOf, childrenOf, ofRoles, parentOf, roleOf } from './tree';
import { isBeside } from './webCaptionPlace';
import { hintOver } from './webHint';
import { nameAround } from './webPressedLabel';
import {
  caption,
  captionBefore,
  cellBefore,
  columnHeader,
  firstBlock,
  MOST_PARTS,
  type Source,
  shownText,
  textAfter,
  toldName,
  tooltip,
} from './webReaders';
import { cellsBeside } from './webTable';
import { ownText, shownBlocks } from './webText';

/** Stand for the box asked about and for the others in its line. */
const OWN = '\u0001';
const BOX = '\u0002';

/** The number in the corner of a tool is the key for it. */
const captionOfBox: Source = async (ref) => {
  const text = await caption(ref);
  if (!text || /\p{L}/u.test(text)) return text;
  const name = await toldName(ref);
  return /\p{L}/u.test(name) ? name : text;
};

/** Where each box has its text after it: "2×". */
const numberBeside: Source = async (ref) => {
  const around = await parentOf(ref);
  if ((await childCountOf(around)) > MOST_PARTS) return '';
  const boxes = await ofRoles(await childrenOf(around), BOX_ROLES);
  const [, ...texts] = (await ownText(around)).split(CHILD).map(tidy);
  if (texts.length !== boxes.length || texts.includes('')) return '';
  const text = texts[boxes.findIndex(([, path]) => path === ref[1])] ?? '';
  return /\p{N}/u.test(text) ? text : '';
};

/** Whether a line begins with a text and ends with a box: "Read [x] Write [x]". */
async function isAfterText(ref: Ref): Promise<boolean> {
  const around = await parentOf(ref);
  if ((await childCountOf(around)) > MOST_PARTS) return false;
  const [own, text, children] = await Promise.all([extentsOf(ref), ownText(around), childrenOf(around)]);
  const told = children.map(async (child) => {
    if (child[1] === ref[1]) return OWN;
    if (!isBeside(own, await extentsOf(child))) return '\n';
    return BOX_TYPES.includes(controlTypeOf(await roleOf(child)))
      ? BOX
      : (await shownBlocks(child)).join(' ');
  });
  const parts = await Promise.all(told);
  // Firefox tells bare text between the children.
  const between = text.split(CHILD);
  const lines = parts.map((part, index) => (between[index] ?? '') + part).join('') + (between.at(-1) ?? '');
  const line = lines.split('\n').find((one) => one.includes(OWN)) ?? '';
  return new RegExp(`^\\s*\\p{L}.*[${OWN}${BOX}]\\s*$`, 'u').test(line);
}

const textBeside: Source = async (ref) => {
  const after = await textAfter(ref);
  return after && (await isAfterText(ref)) ? captionBefore(ref) : after;
};

/** A box before all the texts of its row stands for the row. */
const textOfRow: Source = async (ref) => {
  const { before, after } = await cellsBeside(ref);
  const [told, texts] = await Promise.all([before, after].map((cells) => Promise.all(cells.map(firstBlock))));
  return told!.some(Boolean) ? '' : (texts!.find(Boolean) ?? '');
};

/** In the order in which they count. */
export const BOX_SOURCES: readonly Source[] = [
  captionOfBox,
  shownText,
  toldName,
  textBeside,
  nameAround,
  columnHeader,
  textOfRow,
  tooltip,
  numberBeside,
  hintOver,
  cellBefore,
  captionBefore,
];
