// Names the controls of web pages, and of the browser around them, as somebody who sees the screen would.
import { centerOf, covers, inset, intersect } from '../rects';
import { ask, type Ref } from './bus';
import { isDrawnDropDown } from './drawnDropDown';
import { extentsOf } from './extents';
import {
  CHILD,
  isExample,
  isInitials,
  isSymbol,
  nameInTooltip,
  shownName,
  tidy,
  withoutIdentifier,
  withoutInitials,
  withoutPictures,
} from './names';
import { BOX_TYPES, controlTypeOf, FIELD_TYPES, hasState, isTextField, RELATION, ROLE, STATE } from './roles';
import {
  actionOf,
  applicationOf,
  attributesOf,
  childCountOf,
  childrenOf,
  descriptionOf,
  nameOf,
  opensPopup,
  parentOf,
  relatedTo,
  roleOf,
  statesOf,
} from './tree';
import { visibleControls } from './visibleControls';
import { controlsIn, frameTitle, hintOver, soleLabelBefore, webCaption } from './webCaption';
import { isColumnOfEntries, isEntry } from './webEntries';
import { cellsBeside, columnHeaderOf } from './webTable';
import { holdsBareText, isUnseen, ownText, pictureWords, shownBlocks } from './webText';

const SEARCH_MS = 200;
const MOST_PARTS = 10;
/** What is higher is a part of the layout, not a control. */
const HIGHEST_PLAIN = 60;
/** A page can wait for clicks as a whole. */
const HIGHEST_CARD = 500;
const WIDEST_LETTER = 14;
/** Of the edge of a part around a control. */
const NARROW = 4;
const HIGHEST_NAME = 2;
/** Of the name of a field. */
const MOST_WORDS = 5;
const PLAIN = ['Group', 'Pane', 'Text'];
/** A click between the controls in one of these means none of them. */
const FRAMES = ['List', 'MenuBar', 'Tab', 'Table', 'ToolBar', 'Tree'];

type Source = (ref: Ref) => Promise<string>;

export async function webLabelOf(ref: Ref, controlType: string): Promise<string> {
  const type = controlType === 'List' && (await opensPopup(ref)) ? 'ComboBox' : controlType;
  for (const source of sourcesFor(type)) {
    const label = withoutStar(await source(ref).catch(() => ''));
    // The value of a slider is not its name.
    const isName = FIELD_TYPES.includes(type) ? /\p{L}/u.test(label) : label !== '';
    if (isName && !(type === 'ComboBox' && (await isCoveredHint(ref, label)))) return label;
  }
  return '';
}

/** What a drop-down says before something is chosen. */
const CHOOSE = /^(?:please )?(?:choose|select)(?:\.{3}|…)?$/i;

/** Whether a name is a hint that does not show, as something is chosen. Firefox doesn't tell where names are from. */
async function isCoveredHint(ref: Ref, name: string): Promise<boolean> {
  const [{ 'name-from': from }, told, value, states] = await Promise.all([
    attributesOf(ref),
    nameOf(ref),
    ownText(ref),
    statesOf(ref),
  ]);
  const isHint = from ? from === 'placeholder' && tidy(told) === name : CHOOSE.test(name);
  return isHint && value !== '' && value !== name && !isTextField(states);
}

/** Marks fields that must be filled in. */
const withoutStar = (label: string) => label.replace(/^\* ?(?=\p{L})|(?<=[\p{L})]) ?\*$/gu, '');

function sourcesFor(controlType: string): Source[] {
  if (FIELD_TYPES.includes(controlType))
    return [
      caption,
      statedName,
      labelBefore,
      cellBefore,
      nameBesideValue,
      columnHeader,
      labelWithin,
      captionBefore,
      frameTitle,
      hintBesideTooltip,
      tooltip,
      toldName,
      placeholder,
      hintOver,
      firstChoice,
    ];
  if (BOX_TYPES.includes(controlType))
    return [
      captionOfBox,
      shownText,
      toldName,
      textAfter,
      columnHeader,
      textOfRow,
      tooltip,
      numberBeside,
      captionBefore,
    ];
  if (FRAMES.includes(controlType)) return [];
  if (PLAIN.includes(controlType))
    return [fieldWithin, labelOfPart, plainText, tooltip, pictureWithin, controlWithin];
  return [
    captionOfValue,
    captionOfChoice,
    captionOfList,
    shownText,
    toldWords,
    caption,
    tooltip,
    pictureWithin,
    toldName,
    captionOfInput,
    captionOfSwitch,
    nameAround,
    captionBelow,
    closing,
  ];
}

/** A button that chooses a file is told with the name of the chosen one. */
const CHOSEN_FILE = /(?<=^Choose Files?): .*|(?<=^Browse…).*/;

/** Around the header of a column that can be sorted. */
const SORT_MARKS = /^[↑▲]\s*(.+?)\s*[↓▼]$/;

const ownPart = (name: string) =>
  withoutInitials(
    withoutPictures(tidy(shownName(name).replace(CHOSEN_FILE, '').trim().replace(SORT_MARKS, '$1'))),
  );

/** May begin with a word that is drawn as a picture. */
const PICTURE_FIRST = /^[a-z][a-z_\d]{2,}(?: |$)/;

/** Browsers call the button of their main menu after themselves; its tooltip says more. */
const toldName: Source = async (ref) => {
  const told = ownPart(withoutIdentifier(await nameOf(ref)));
  // An empty button can lie over what it shows.
  const shown = async () => ((await childCountOf(ref)) > 0 ? ref : parentOf(ref));
  const drawn = PICTURE_FIRST.test(told) ? await pictureWords(await shown()) : [];
  const name = drawn.includes(told.split(' ')[0]!) ? told.split(' ').slice(1).join(' ') : told;
  return name && name === (await nameOf(applicationOf(ref))) ? '' : name;
};

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];

/** A name that was given to the field itself, as far as the browser tells where names are from. */
const statedName: Source = async (ref) => {
  const about = await attributesOf(ref);
  if (about['name-from'] !== 'attribute') return '';
  const told = await nameOf(ref);
  // Libraries give their fields names that suit any of them: "Chips input.", "Editor, editor1".
  if (/\.$/.test(told) || withoutIdentifier(told) !== told) return '';
  const name = await nameBesideValue(ref);
  // Some tell more words than they show, or "and" for "&".
  const shown = await (about.tag ? labelBefore(ref) : captionBefore(ref));
  const words = wordsOf(name);
  return shown && wordsOf(shown).every((word) => words.includes(word)) ? shown : name;
};

/** Stands for a word, as the B of a button for bold letters. */
const LETTER = /^\p{L}$/u;

/** What a symbol stands for is often in a tooltip. */
const toldWords: Source = async (ref) => {
  const name = await toldName(ref);
  return isSymbol(name) || LETTER.test(name) ? '' : withoutOthers(ref, name);
};

/** Some buttons are told with their own words and with what they belong to, such as the button beside them. */
async function withoutOthers(ref: Ref, name: string): Promise<string> {
  const labels = await relatedTo(ref, RELATION.labelledBy);
  const others = await Promise.all(labels.filter(([, path]) => path !== ref[1]).map(toldName));
  const own = tidy(others.reduce((rest, other) => rest.replace(other, ''), name));
  return isSymbol(own) ? name : own;
}

/** Firefox doesn't tell where names are from, but many words explain something. */
async function isNamedByTooltip(ref: Ref): Promise<boolean> {
  const { 'name-from': from, 'placeholder-text': hint } = await attributesOf(ref);
  return from === 'tooltip' || (hint !== undefined && wordsOf(await nameOf(ref)).length > MOST_WORDS);
}

/**
 * Drop-down lists that pages build themselves are often told with what is chosen in them. A tooltip counts only where
 * there is no caption.
 */
const nameBesideValue: Source = async (ref) => {
  if (await isNamedByTooltip(ref)) return '';
  const [name, blocks, labels, box, states] = await Promise.all([
    toldName(ref),
    shownBlocks(ref),
    relatedTo(ref, RELATION.labelledBy),
    extentsOf(ref),
    statesOf(ref),
  ]);
  const places = await Promise.all(labels.map(extentsOf));
  const isTyped = isTextField(states);
  const isValue =
    blocks.map(ownPart).includes(name) || (!isTyped && places.some((place) => covers(box, place)));
  return isValue ? '' : name;
};

const tooltip: Source = async (ref) => nameInTooltip(await descriptionOf(ref));

/** Of the picture that a button shows. */
const pictureWithin: Source = async (ref) => {
  const [picture, another] = (await childCountOf(ref)) <= 2 ? await childrenOf(ref) : [];
  if (!picture || another) return '';
  const isImage = controlTypeOf(await roleOf(picture)) === 'Image';
  return (await tooltip(picture)) || (isImage ? toldName(picture) : '');
};

/** A drop-down list that nothing else names shows there what it is for: "Add field…". */
const firstChoice: Source = async (ref) => {
  if ((await attributesOf(ref)).tag !== 'select' || (await childCountOf(ref)) !== 1) return '';
  const [list] = await childrenOf(ref);
  const first = await ask<Ref>(list!, 'Accessible.GetChildAtIndex', 'i', 0);
  return hasState(await statesOf(first), STATE.selected) ? toldName(first) : '';
};

/** Chromium does not take the hint for a name where the page gives a tooltip, be it an empty one. */
const placeholder: Source = async (ref) => {
  const about = await attributesOf(ref);
  return tidy(about.placeholder ?? about['placeholder-text'] ?? '');
};

/** What a field shows says more than its tooltip, unless that is an example. */
const hintBesideTooltip: Source = async (ref) => {
  const hint = await placeholder(ref);
  return isExample(hint) ? '' : hint;
};

/** Some pages state the name of a button on the part around it, which is no larger. */
const nameAround: Source = async (ref) => {
  const place = await extentsOf(ref);
  let above = ref;
  for (let step = 0; step < HIGHEST_NAME; step++) {
    above = await parentOf(above);
    const [about, around] = await Promise.all([attributesOf(above), extentsOf(above)]);
    if (!about.tag || !covers(inset(place, -NARROW), around)) return '';
    const name = (await toldName(above)) || (await tooltip(above));
    if (name) return name;
  }
  return '';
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

/** Some pages let the caption float in the field. */
const labelWithin: Source = async (ref) => {
  const [shown] = await visibleControls(ref, { roles: [ROLE.label], limit: 1, timeoutMs: SEARCH_MS });
  // Firefox does not count one as showing that moves out of the way.
  const children = !shown && (await childCountOf(ref)) <= MOST_PARTS ? await childrenOf(ref) : [];
  const roles = await Promise.all(children.map(roleOf));
  const label = shown ?? children[roles.indexOf(ROLE.label)];
  return label ? firstBlock(label) : '';
};

/** Many pages do not tie a label to its field, which is then told with the hint that stands in it. */
const labelBefore: Source = (ref) => webCaption(ref, 'label');

const captionBefore: Source = (ref) => webCaption(ref, 'before');

/** A button with a label of its own shows what is set, such as a date. One within a label does something to its field. */
const captionOfValue: Source = async (ref) => {
  const [label, another] = await relatedTo(ref, RELATION.labelledBy);
  if (!label || another || (await roleOf(label)) !== ROLE.label) return '';
  const [around, own] = await Promise.all([label, ref].map(extentsOf));
  return intersect(around!, own!) ? '' : caption(ref);
};

/** A button that opens a list of choices shows the chosen one. */
const captionOfList: Source = async (ref) =>
  (await attributesOf(ref)).haspopup === 'listbox' ? captionBefore(ref) : '';

/** A button that opens a list to choose from shows the choice, and is told with its caption before that. */
const captionOfChoice: Source = async (ref) => {
  if ((await attributesOf(ref)).haspopup !== 'listbox') return '';
  const [name, blocks] = await Promise.all([toldName(ref), shownBlocks(ref)]);
  const choice = spacedAs(name, blocks.join(' '));
  return name.endsWith(` ${choice}`) ? name.slice(0, -choice.length).trim() : '';
};

/** Fields for colours are told as buttons. */
const captionOfInput: Source = async (ref) =>
  (await attributesOf(ref)).tag === 'input' ? captionBefore(ref) : '';

/** Told as buttons too, but captioned like boxes. */
const captionOfSwitch: Source = async (ref) =>
  (await attributesOf(ref))['xml-roles'] === 'switch' ? (await textAfter(ref)) || captionBefore(ref) : '';

const textAfter: Source = (ref) => webCaption(ref, 'after');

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
  const children = await childrenOf(around);
  const roles = await Promise.all(children.map(roleOf));
  const boxes = children.filter((_, index) => BOX_TYPES.includes(controlTypeOf(roles[index]!)));
  const [, ...texts] = (await ownText(around)).split(CHILD).map(tidy);
  if (texts.length !== boxes.length || texts.includes('')) return '';
  const text = texts[boxes.findIndex(([, path]) => path === ref[1])] ?? '';
  return /\p{N}/u.test(text) ? text : '';
};

const columnHeader: Source = async (ref) => {
  const header = await columnHeaderOf(ref);
  return header ? firstBlock(header) : '';
};

/** Forms are also laid out as tables with a caption and a field in each row. */
const cellBefore: Source = async (ref) => {
  const { before, after } = await cellsBeside(ref);
  const isPair = before.length === 1 && after.length === 0;
  const isCaptioned = isPair || (await isAmongPairs(before, after));
  return isCaptioned && !(await columnHeader(ref)) ? captionBefore(ref) : '';
};

/** Whether captions and fields take turns in a row. */
async function isAmongPairs(before: readonly Ref[], after: readonly Ref[]): Promise<boolean> {
  const near = [before.at(-2), before.at(-1), after[0], after[1]];
  const [fieldBefore, caption, next, fieldAfter] = await Promise.all(
    near.map(async (cell) => cell !== undefined && (await controlsIn(cell)).length > 0),
  );
  const isFirst = before.length === 1;
  return (
    before.length % 2 === 1 && !caption && (isFirst || fieldBefore!) && (!after[0] || next || fieldAfter!)
  );
}

/** A box before all the texts of its row stands for the row. */
const textOfRow: Source = async (ref) => {
  const { before, after } = await cellsBeside(ref);
  const [told, texts] = await Promise.all([before, after].map((cells) => Promise.all(cells.map(firstBlock))));
  return told!.some(Boolean) ? '' : (texts!.find(Boolean) ?? '');
};

/** A title comes before what explains it, and a text before the number of what is new there. */
async function firstBlock(ref: Ref): Promise<string> {
  const [name, all] = await Promise.all([toldName(ref), shownBlocks(ref)]);
  const blocks = all.map(ownPart).filter((one, index, { [index + 1]: next = '' }) => !isInitials(one, next));
  const block = blocks.find((one) => /\p{L}/u.test(one)) ?? blocks.find((one) => !isSymbol(one)) ?? '';
  return spacedAs(name, block);
}

/** Chromium has no nodes for the blanks between texts, but its names have them. */
function spacedAs(name: string, block: string): string {
  const letters = Array.from(block.replaceAll(' ', ''), (letter) => letter.replace(/[^\p{L}\p{N}]/u, '\\$&'));
  return new RegExp(letters.join('\\s*')).exec(name)?.[0] || block;
}

/** A mere letter or number with a picture says less than the name that it stands for. */
const shownText: Source = async (ref) => {
  // The browser's own controls are no web elements, and their names are their texts.
  if (!(await attributesOf(ref)).tag) return '';
  const text = await firstBlock(ref);
  return /^\p{L}?$/u.test(text) ? '' : text;
};

/** The check box that turns a field on can be its label, and Firefox's own boxes tell no text but their name. */
const textOfLabel: Source = async (label) =>
  (await firstBlock(label)) ||
  (BOX_TYPES.includes(controlTypeOf(await roleOf(label))) ? toldName(label) : '');

const caption: Source = async (ref) => {
  const all = (await relatedTo(ref, RELATION.labelledBy)).filter((label) => label[1] !== ref[1]);
  // A form may also have a caption for a box that has its text beside it, and a list may count its value as one.
  const [box, places] = await Promise.all([extentsOf(ref), Promise.all(all.map(extentsOf))]);
  const around = all.filter((_, index) => covers(places[index]!, box));
  const type = controlTypeOf(await roleOf(ref));
  // Only a drop-down list shows its value in an element that can count as its label.
  const outside = all.filter((_, index) => type !== 'ComboBox' || !covers(box, places[index]!));
  // A further label below the control explains it, and one behind a field is its unit.
  const first = outside.filter((label) => places[all.indexOf(label)]!.y < box.y + box.height);
  const isAfter = (label: Ref) => places[all.indexOf(label)]!.x >= box.x + box.width;
  const own = first.filter((label) => isAfter(label) === BOX_TYPES.includes(type));
  const ofField = [...FIELD_TYPES, ...BOX_TYPES].includes(type) ? own : [];
  const labels = [around, ofField, first, outside].find(({ length }) => length > 0) ?? [];
  const texts = await Promise.all(labels.map(textOfLabel));
  return [...new Set(texts.filter(Boolean))].join(' ');
};

/** Pages also build drop-down lists out of parts that do not say what they are. */
const labelOfPart: Source = async (ref) => {
  if ((await actionOf(ref)) !== 'click') return '';
  const label = await soleLabelBefore(ref);
  return label && (await isDrawnDropDown(ref)) ? label : '';
};

/** What is much wider than its text is a part of the layout too, unless it waits for clicks. */
const plainText: Source = async (ref) => {
  const [{ width, height }, action] = await Promise.all([extentsOf(ref), actionOf(ref)]);
  if (height > (action === 'click' ? HIGHEST_CARD : HIGHEST_PLAIN)) return '';
  if (action === 'click' && (await isColumnOfEntries(ref))) return '';
  // The browser's own panes tell the names of all that stands in them as one text.
  if (!(await attributesOf(ref)).tag && (await childCountOf(ref)) > 0) return '';
  // What a group of controls is told as does not show.
  const isGroup = async () => action !== 'click' && (await controlsIn(ref)).length > 1;
  const text = (await firstBlock(ref)) || ((await isGroup()) ? '' : await toldName(ref));
  const isWide = action !== 'click' && width > (text.length + 4) * WIDEST_LETTER;
  const isMeant = !isWide || (await holdsBareText(ref)) || (await isEntry(ref));
  if (isMeant && LETTER.test(text)) return (await tooltip(ref)) || (await toldName(ref)) || text;
  return isMeant ? text : '';
};

/** The only control in a part of the page that waits for clicks, or that is no more than its picture. */
async function controlIn(part: Ref, types?: readonly string[]): Promise<string> {
  const [place, action] = await Promise.all([extentsOf(part), actionOf(part)]);
  const [control, another] = place.height <= HIGHEST_PLAIN ? await controlsIn(part) : [];
  if (!control || another) return '';
  if (action !== 'click' && !covers(await extentsOf(control), place)) return '';
  const type = controlTypeOf(await roleOf(control));
  return types && !types.includes(type) ? '' : webLabelOf(control, type);
}

/** Pages build a drop-down list out of a text that shows its value and a field that does not show. */
const fieldWithin: Source = (ref) => controlIn(ref, FIELD_TYPES);

/** A click anywhere in the row of a switch often turns it. */
const controlWithin: Source = async (ref) => (await controlIn(ref)) || hiddenSwitch(ref);

/** Firefox tells no place of a box that does not show, and nothing of what holds it together with its picture. */
const hiddenSwitch: Source = async (ref) => {
  const around = await parentOf(ref);
  const [box, picture] = (await childCountOf(around)) === 2 ? await childrenOf(around) : [];
  if (!picture || picture[1] !== ref[1] || !isUnseen(await extentsOf(box!))) return '';
  const type = controlTypeOf(await roleOf(box!));
  return [...BOX_TYPES, 'Button'].includes(type) ? webLabelOf(box!, type) : '';
};
