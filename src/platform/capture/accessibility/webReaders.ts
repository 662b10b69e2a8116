// What can be read of and around any control of a web page.
import { centerOf, covers } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import {
  hasWord,
  isAddress,
  isInitials,
  isSetting,
  isSymbol,
  nameInTooltip,
  shownName,
  tidy,
  withoutIdentifier,
  withoutInitials,
  withoutPictures,
} from './names';
import { BOX_TYPES, controlTypeOf, FIELD_TYPES, isInteractive, RELATION, ROLE } from './roles';
import {
  applicationOf,
  attributesOf,
  childCountOf,
  childrenOf,
  descriptionOf,
  nameOf,
  parentOf,
  relatedTo,
  roleOf,
  toolkitOf,
} from './tree';
import { isCaption, webCaption } from './webCaption';
import { captionCellOf, columnHeaderOf } from './webTable';
import { isUnseen, pictureWords, shownBlocks } from './webText';

export type Source = (ref: Ref) => Promise<string>;

export const MOST_PARTS = 10;
export const WIDEST_LETTER = 14;
/** Of the edge of a part around a control. */
export const NARROW = 4;
/** A button that chooses a file is told with the name of the chosen one. */
const CHOSEN_FILE = /(?<=^Choose Files?): .*|(?<=^Browse…).*/;
/** Behind a person's name: "Ada Lovelace <ada@example.com>". */
const ADDRESS = /(?<=\p{L}.*)<\S+@\S+$/u;
/** Around the header of a column that can be sorted. */
const SORT_MARKS = /^[↑▲]\s*(.+?)\s*[↓▼]$/;

export const ownPart = (name: string) =>
  withoutInitials(
    withoutPictures(
      tidy(shownName(name).replace(CHOSEN_FILE, '').replace(ADDRESS, '').trim().replace(SORT_MARKS, '$1')),
    ),
  );

/** May begin with a word that is drawn as a picture. */
const PICTURE_FIRST = /^[a-z][a-z_\d]{2,}(?: |$)/;

/** Chromium names a picture without a description, and a link around it, after the way to get one. */
async function isUndescribed(ref: Ref): Promise<boolean> {
  const { tag, 'name-from': from } = await attributesOf(ref);
  return ['a', 'img'].includes(tag ?? '') && !from && (await toolkitOf(ref)) === 'Chromium';
}

/** Browsers call the button of their main menu after themselves; its tooltip says more. */
export const toldName: Source = async (ref) => {
  if (await isUndescribed(ref)) return '';
  const [whole, remark] = await Promise.all([nameOf(ref), descriptionOf(ref)]);
  // The name of a box can go on with the explanation below it.
  const isExplained = remark !== '' && whole.endsWith(` ${remark}`);
  const told = ownPart(withoutIdentifier(isExplained ? whole.slice(0, -remark.length) : whole));
  if (isAddress(told) && (await roleOf(ref)) === ROLE.documentWeb) return '';
  // An empty button can lie over what it shows.
  const shown = async () => ((await childCountOf(ref)) > 0 ? ref : parentOf(ref));
  const drawn = PICTURE_FIRST.test(told) ? await pictureWords(await shown()) : [];
  const name = drawn.includes(told.split(' ')[0]!) ? told.split(' ').slice(1).join(' ') : told;
  // Templates leave dots in place of a picture's description.
  if (/^(?:\.{3}|…)/.test(name) && (await shownBlocks(ref)).length === 0) return '';
  return name && name === (await nameOf(applicationOf(ref))) ? '' : name;
};

/** Stands for a word, as the B of a button for bold letters. */
export const LETTER = /^\p{L}$/u;

export const tooltip: Source = async (ref) => nameInTooltip(await descriptionOf(ref));

/** Of the picture that a button shows. */
export const pictureWithin: Source = async (ref) => {
  const [picture, another] = (await childCountOf(ref)) <= 2 ? await childrenOf(ref) : [];
  const role = picture && !another ? await roleOf(picture) : null;
  // The tooltip of a control tells what that does, not the row around it.
  if (!picture || role === null || isInteractive(role)) return '';
  const isImage = controlTypeOf(role) === 'Image';
  return (await tooltip(picture)) || (isImage ? toldName(picture) : '');
};

export const captionBefore: Source = (ref) => webCaption(ref, 'before');

export const textAfter: Source = (ref) => webCaption(ref, 'after');

export const columnHeader: Source = async (ref) => {
  const header = await columnHeaderOf(ref);
  return header ? firstBlock(header) : '';
};

/** Forms are also laid out as tables with a caption and a field in each row. */
export const cellBefore: Source = async (ref) => {
  const cell = await captionCellOf(ref);
  const text = cell ? await firstBlock(cell) : '';
  return isCaption(text) ? text : '';
};

/** A title comes before what explains it, and a text before the number of what is new there. */
export async function firstBlock(ref: Ref): Promise<string> {
  const [name, all] = await Promise.all([toldName(ref), shownBlocks(ref)]);
  const blocks = all.map(ownPart).filter((one, index, { [index + 1]: next = '' }) => !isInitials(one, next));
  const words = blocks.filter(hasWord);
  // A letter before a text may be a picture of another font.
  const block =
    words.find((one) => !isSetting(one) && !LETTER.test(one)) ??
    words[0] ??
    blocks.find((one) => !isSymbol(one)) ??
    '';
  return (await toolkitOf(ref)) === 'Chromium' ? spacedAs(name, block) : block;
}

/** Chromium has no nodes for the blanks between texts, but its names have them. */
export function spacedAs(name: string, block: string): string {
  const letters = Array.from(block.replaceAll(' ', ''), (letter) => letter.replace(/[^\p{L}\p{N}]/u, '\\$&'));
  return new RegExp(letters.join('\\s*')).exec(name)?.[0] || block;
}

/** Somebody's initials, a number of news, keys or another value, unlike a word. */
const VALUE = /^(?:\p{Lu}{2,3}|\P{L}+|(?:Ctrl|[⌃⌥⇧⌘]+)[ +]?\S)$/u;

/** A letter or a value says less than the name that it stands for, but that may only explain it: "Page 2". */
export const shownText: Source = async (ref) => {
  // The browser's own controls are no web elements, and their names are their texts.
  if (!(await attributesOf(ref)).tag) return '';
  const text = await firstBlock(ref);
  const name = VALUE.test(text) ? await toldName(ref) : '';
  const isValue = name !== '' && saysMore(name, text);
  return isValue || /^\p{L}?$/u.test(text) ? '' : text;
};

/** "Messages (3)" or "Cart, 3 items", unlike "Page 3 of 10" and "3 décembre 2026". */
function saysMore(name: string, value: string): boolean {
  const [before = '', after] = name.split(value);
  const isCounted = /(?:^|\(|, )$/.test(before) && /^(?:\)| \p{Ll})/u.test(after ?? '');
  return after === undefined || (isCounted && !/\d{4}/.test(name));
}

/** The check box that turns a field on can be its label, and Firefox's own boxes tell no text but their name. */
const textOfLabel: Source = async (label) =>
  (await firstBlock(label)) ||
  (BOX_TYPES.includes(controlTypeOf(await roleOf(label))) ? toldName(label) : '');

export const caption: Source = async (ref) => {
  const all = (await relatedTo(ref, RELATION.labelledBy)).filter((label) => label[1] !== ref[1]);
  // A form may also have a caption for a box that has its text beside it, and a list may count its value as one.
  const [box, places] = await Promise.all([extentsOf(ref), Promise.all(all.map(extentsOf))]);
  const type = controlTypeOf(await roleOf(ref));
  // A label draws the box beside it that does not show.
  const isDrawn = BOX_TYPES.includes(type) && isUnseen(box);
  const line = isDrawn ? await extentsOf(await parentOf(ref)) : undefined;
  const around = all.filter(
    (_, index) => covers(places[index]!, box) || (line !== undefined && covers(line, places[index]!)),
  );
  // Only a drop-down list shows its value in an element that can count as its label, unlike one that lies over the list.
  const roles = type === 'ComboBox' ? await Promise.all(all.map(roleOf)) : [];
  const isValue = (index: number) => covers(box, places[index]!) && roles[index] !== ROLE.label;
  const outside = all.filter((_, index) => type !== 'ComboBox' || !isValue(index));
  // A further label below the control explains it, and one behind a field is its unit.
  const first = outside.filter((label) => centerOf(places[all.indexOf(label)]!).y < box.y + box.height);
  const isAfter = (label: Ref) => places[all.indexOf(label)]!.x >= box.x + box.width;
  const own = first.filter((label) => isAfter(label) === BOX_TYPES.includes(type));
  const ofField = [...FIELD_TYPES, ...BOX_TYPES].includes(type) ? own : [];
  const labels = [around, ofField, first, outside].find(({ length }) => length > 0) ?? [];
  const texts = await Promise.all(labels.map(textOfLabel));
  return [...new Set(texts.filter(Boolean))].join(' ');
};
