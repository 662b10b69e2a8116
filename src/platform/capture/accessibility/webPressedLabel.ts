// Names what is pressed in web pages: buttons, links, tabs, entries.
import { centerOf, covers, inset } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { isDate, isSwitchSetting, isSymbol, tidy } from './names';
import { controlTypeOf, RELATION, ROLE } from './roles';
import {
  ancestorsOf,
  attributesOf,
  childCountOf,
  childrenOf,
  isWithin,
  parentOf,
  relatedTo,
  roleOf,
} from './tree';
import { controlsIn } from './webControls';
import {
  caption,
  captionBefore,
  firstBlock,
  LETTER,
  MOST_PARTS,
  NARROW,
  pictureWithin,
  type Source,
  shownText,
  spacedAs,
  textAfter,
  toldName,
  tooltip,
  WIDEST_LETTER,
} from './webReaders';
import { placeOfText, shownBlocks } from './webText';

const HIGHEST_NAME = 2;
const ICON_ROOM = 12;
const HIGHEST_IN_LABEL = 4;
/** From the middle of a button to that of a number beside its picture. */
const LEAST_ASIDE = 3;
/** Of a word for how a switch is set, unlike "WiFi" and "Sync". */
const LONGEST_STATE = 3;

/** An icon may have the same name as a text for screen readers beside it. */
const TWICE = /^(.+) \1$/;

/** Of an icon that tells its own name, such as "gear", in place of that of its button. */
const ICON_NAME = /^\p{Ll}/u;

/** What a symbol or an icon stands for is often in a tooltip. */
const toldWords: Source = async (ref) => {
  const name = (await toldName(ref)).replace(TWICE, '$1');
  const isIcon = ICON_NAME.test(name) && !(await firstBlock(ref)) && (await tooltip(ref)) !== '';
  return isSymbol(name) || LETTER.test(name) || isIcon ? '' : withoutOthers(ref, name);
};

/** Some buttons are told with their own words and with what they belong to, such as the button beside them. */
async function withoutOthers(ref: Ref, name: string): Promise<string> {
  const labels = await relatedTo(ref, RELATION.labelledBy);
  const others = await Promise.all(labels.filter(([, path]) => path !== ref[1]).map(toldName));
  const own = tidy(others.reduce((rest, other) => rest.replace(other, ''), name));
  return isSymbol(own) ? name : own;
}

/** These are named after what they show as a whole, such as the page below a shade. */
const PLACES = ['Document', 'Window'];

/** Some pages state the name of a button or box on the part around it, which is hardly larger. Icons have room around them. */
export const nameAround: Source = async (ref) => {
  const [place, role] = await Promise.all([extentsOf(ref), roleOf(ref)]);
  const room = controlTypeOf(role) === 'Image' ? ICON_ROOM : NARROW;
  for await (const above of ancestorsOf(ref, HIGHEST_NAME)) {
    const [about, around, type] = await Promise.all([
      attributesOf(above),
      extentsOf(above),
      roleOf(above).then(controlTypeOf),
    ]);
    if (!about.tag || PLACES.includes(type) || !covers(inset(place, -room), around)) return '';
    const name = (await toldName(above)) || (await tooltip(above));
    if (name) return name;
  }
  return '';
};

/** Beside a picture, a number only counts what that stands for: [🔔 3] is "Notifications", but [3] may be "Next page". */
export const countedThing: Source = async (ref) => {
  const [number = '', another] = await shownBlocks(ref);
  if (another || !/^\d+\+?$/.test(number)) return '';
  const [whole, place] = await Promise.all([extentsOf(ref), placeOfText(ref, number)]);
  if (!place || centerOf(place).x - centerOf(whole).x < LEAST_ASIDE) return '';
  const [picture] = (await childCountOf(ref)) <= MOST_PARTS ? await childrenOf(ref) : [];
  const isPicture = picture !== undefined && (await shownBlocks(picture)).length === 0;
  const thing = isPicture ? (await tooltip(picture)) || (await toldName(picture)) : '';
  const names = [await tooltip(ref), thing, await nameAround(ref), await toldName(ref)];
  return names.find((name) => name && !name.includes(number)) ?? '';
};

/** Pages with little to show draw large buttons with their words beneath. */
const captionBelow: Source = async (ref) => {
  const around = await parentOf(ref);
  const [first, text] = (await childCountOf(around)) === 2 ? await childrenOf(around) : [];
  if (!text || first![1] !== ref[1] || (await controlsIn(text)).length > 0) return '';
  const [button, below] = await Promise.all([ref, text].map(extentsOf));
  const gap = below!.y - button!.y - button!.height;
  const offset = centerOf(below!).x - centerOf(button!).x;
  const caption =
    gap >= -1 && gap <= WIDEST_LETTER && Math.abs(offset) <= NARROW ? await firstBlock(text) : '';
  // Below a heart or an arrow stands how many have clicked it.
  return /^\p{L}/u.test(caption) ? caption : '';
};

const CLOSING = /(?<!^is)[_-]close$|close[_-]?(?:btn|button|icon)$/i;
/** Say how a button looks or where it stands. */
const STYLES = /^(?:btn|button|icon|text-|float-|pull-|[a-z]{1,2}-)/i;

/** The bare word beside the name of a thing says how that is, as in "hamburger close". */
function isClosing(classes: readonly string[]): boolean {
  const others = classes.filter((one) => one.toLowerCase() !== 'close');
  const isBare = others.length < classes.length && others.every((one) => STYLES.test(one));
  return isBare || others.some((one) => CLOSING.test(one));
}

/** Pages often hide the × of such a button from readers and say nothing in its place. */
const closing: Source = async (ref) =>
  isClosing(((await attributesOf(ref)).class ?? '').split(/\s+/)) ? 'Close' : '';

/**
 * A button with a label of its own shows what is set, such as a date or a file. One within a label does something to its
 * field, unless it is one.
 */
const captionOfValue: Source = async (ref) => {
  const [label, another] = await relatedTo(ref, RELATION.labelledBy);
  if (!label || another || (await roleOf(label)) !== ROLE.label) return '';
  if (!(await isWithin(ref, label, HIGHEST_IN_LABEL))) return caption(ref);
  if ((await attributesOf(ref)).tag !== 'input') return '';
  return (await textAround(ref, label)) || captionBefore(ref);
};

/** What a label says without the control in it, which may lie unseen over the text: "Browse… No file selected." */
async function textAround(ref: Ref, label: Ref): Promise<string> {
  const [own, all] = await Promise.all([ref, label].map(shownBlocks));
  const texts = all!.map((text) => tidy(own!.reduce((rest, one) => rest.replace(one, ''), text)));
  return texts.find((text) => /\p{L}/u.test(text)) ?? '';
}

/** A button that opens a list of choices or a calendar shows what is chosen there. */
const captionOfChosen: Source = async (ref) => {
  const [{ haspopup = 'false' }, shown] = await Promise.all([attributesOf(ref), firstBlock(ref)]);
  const isChosen = haspopup === 'listbox' ? shown !== '' : haspopup !== 'false' && isDate(shown);
  return isChosen ? captionBefore(ref) : '';
};

/**
 * A button that opens a list to choose from shows the choice, and is told with its caption before that. So does one that
 * opens something else, if it shows a number: "2 travellers". Where the page ties no caption to it, that comes first, unlike
 * in "Order 1042".
 */
const captionOfChoice: Source = async (ref) => {
  const { haspopup = 'false' } = await attributesOf(ref);
  if (haspopup === 'false') return '';
  const [name, blocks, labels, label] = await Promise.all([
    toldName(ref),
    shownBlocks(ref),
    relatedTo(ref, RELATION.labelledBy),
    caption(ref),
  ]);
  // Chromium tells no text within a plain button.
  if (haspopup === 'listbox' && label && name.startsWith(`${label} `)) return label;
  const choice = spacedAs(name, blocks.join(' '));
  const isNumber = (labels.length > 0 ? /\d/ : /^\P{L}*\d/u).test(choice);
  if (haspopup !== 'listbox' && !isNumber) return '';
  return name.endsWith(` ${choice}`) ? name.slice(0, -choice.length).trim() : '';
};

/** Fields for colours are told as buttons. */
const captionOfInput: Source = async (ref) =>
  (await attributesOf(ref)).tag === 'input' ? (await captionBefore(ref)) || textAfter(ref) : '';

export const isSwitch = async (ref: Ref) => (await attributesOf(ref))['xml-roles'] === 'switch';

/** Told as buttons too, but captioned like boxes, unless they show more than how they are set. */
const captionOfSwitch: Source = async (ref) => {
  const text = (await isSwitch(ref)) ? await firstBlock(ref) : null;
  const isState = text !== null && (text.length <= LONGEST_STATE || isSwitchSetting(text));
  return isState ? (await textAfter(ref)) || captionBefore(ref) : '';
};

/** In the order in which they count. */
export const PRESSED_SOURCES: readonly Source[] = [
  captionOfSwitch,
  captionOfValue,
  captionOfChoice,
  captionOfChosen,
  countedThing,
  shownText,
  toldWords,
  caption,
  tooltip,
  pictureWithin,
  toldName,
  captionOfInput,
  nameAround,
  captionBelow,
  closing,
];
