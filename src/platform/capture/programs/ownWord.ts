// What a program itself calls a control: its accessible name, its label, or the text that it holds.
import { covers, growRect } from '@shared/rects';
import { centerOf, intersect } from '../rects';
import type { PlacedText } from '../types';
import type { Ref } from './bus';
import { extentsOf, HIGHEST_INPUT, ROOM_BESIDE, relatedTo } from './extents';
import { deepestAt } from './hitTest';
import { controlTypeOf, ROLE, rolesOf, SHOWING_TEXT } from './roles';
import { textIn, textRolesIn, textsOf, wordOf } from './shownWords';
import { toolkitOf } from './toolkit';
import {
  attributesOf,
  childCountOf,
  childOf,
  descriptionOf,
  holderOf,
  matchesIn,
  nameOf,
  nextOf,
  roleOf,
  sameRef,
} from './tree';
import { placedControls, visibleControls } from './visibleControls';
import { isSymbol, nameInTooltip, tidy } from './words';

/** The first ones may be empty. */
const FIRST_TEXTS = 3;
const BORDERS = 12;
/** In line heights: of a text that is cut off shorter, nothing can be read. */
const NARROWEST_CUT = 2;
/** Of a page, and how far from its control a tooltip stands. */
const LAYERS = 3;
const FARTHEST = 24;
const UNEVEN = 3;
const TEXTS = [ROLE.label, ROLE.static, ROLE.heading, ROLE.paragraph, ROLE.tableCell];

/** The name that the program gives a control, as far as it is meant for people. */
export async function ownName(ref: Ref, controlType: string): Promise<string> {
  const name = await nameOf(ref);
  if (!name) return '';
  const [word, { hasPages }, about] = await Promise.all([
    wordOf(ref, controlType),
    toolkitOf(ref),
    attributesOf(ref),
  ]);
  const source = about['name-from'] ?? '';
  // Browsers name what has no caption after its hint or tooltip.
  if (['placeholder', 'title', 'tooltip'].includes(source) || name === hintFrom(about)) return '';
  if (!hasPages || !SHOWING_TEXT.includes(controlType)) return word;
  const texts = await readableIn(ref);
  // Pages name a button or an entry after all that it holds: "filter Filter tasks", "Suppliers 12 companies".
  if (!about['explicit-name'])
    return wordsOf(firstLineOf(texts), (words) => ` ${word} `.includes(` ${words} `)) || word;
  // What a name of its own adds to the text is for screen readers, unless a letter serves as the icon.
  return wordsOf(texts, (words) => words.length > 1 && word.startsWith(`${words} `)) || word;
}

/** The texts of a page's control, without those that only screen readers get. */
async function readableIn(ref: Ref): Promise<PlacedText[]> {
  const [inner, bounds, { hasTextParts }] = await Promise.all([
    textRolesIn(ref).then((roles) => placedControls(ref, { roles })),
    extentsOf(ref),
    toolkitOf(ref),
  ]);
  const parts = hasTextParts ? inner : [{ control: ref, bounds }, ...inner];
  const texts = (await Promise.all(parts.map(textsOf))).flat().filter(({ text }) => text);
  // Chromium tells the only text of a control as its own.
  if (texts.length === 0) return [{ text: await textIn(ref), bounds }];
  // Pages cut them off, but browsers tell their whole size.
  const readable = texts.filter(({ bounds: { x, width, height } }) => {
    const end = bounds.x + bounds.width;
    return x + width <= end || end - x > NARROWEST_CUT * height;
  });
  // Firefox counts hidden words right after a text as part of its place.
  return hasTextParts || readable.length > 0 ? readable : texts;
}

function firstLineOf(texts: readonly PlacedText[]): PlacedText[] {
  const end = Math.min(...texts.map(({ bounds }) => bounds.y + bounds.height));
  return texts
    .filter(({ bounds }) => centerOf(bounds).y < end)
    .sort((one, other) => one.bounds.x - other.bounds.x);
}

function wordsOf(texts: readonly PlacedText[], fits: (words: string) => boolean): string {
  const words = [...new Set(texts.map(({ text }) => text))].join(' ');
  return /\p{L}/u.test(words) && fits(words) ? words : '';
}

const hintFrom = (attributes: Record<string, string>) =>
  attributes['placeholder-text'] || attributes.placeholder || '';

/** The label that the program has tied to a control. */
export async function tiedLabel(ref: Ref): Promise<string> {
  const labels = (await relatedTo(ref, 'labelledBy')).filter((label) => !sameRef(label, ref));
  if (labels.length === 0) return '';
  // Firefox names a label also after what is written into the field in it, but not that field.
  if (!(await toolkitOf(ref)).hasTextParts) return wordOf(ref);
  const own = await extentsOf(ref);
  const texts = labels.map(async (label) => {
    // Qt counts the group around a control as its label.
    if (covers(await extentsOf(label), own)) return '';
    return (await wordOf(label)) || textIn(label);
  });
  return tidy([...new Set(await Promise.all(texts))].join(' '));
}

/** The fields in LibreOffice's toolbars have no name, but what the program finds at their place has. */
export async function outerName(ref: Ref): Promise<string> {
  // Pages name what stands around a field after the value in it.
  if ((await toolkitOf(ref)).hasPages) return '';
  const own = await extentsOf(ref);
  const window = await holderOf(ref, rolesOf('Window'));
  const holder = window && (await deepestAt(window, centerOf(own)));
  if (!holder || sameRef(holder, ref)) return '';
  const bounds = await extentsOf(holder);
  const isTight = bounds.width <= own.width + ROOM_BESIDE && bounds.height <= own.height + BORDERS;
  return isTight && covers(bounds, own) ? ownName(holder, controlTypeOf(await roleOf(holder))) : '';
}

/** The text that a button or an entry of a list holds, as far as people read it first. */
export async function heldText(ref: Ref): Promise<string> {
  const text = await textIn(ref);
  if (text) return text;
  const parts = await visibleControls(ref, { roles: TEXTS, limit: FIRST_TEXTS });
  const texts = await Promise.all(parts.map(async (part) => (await wordOf(part)) || textIn(part)));
  return texts.find((one) => !isSymbol(one)) ?? '';
}

/** What somebody has written into a field. Empty editors of a page tell their hint in its place. */
export async function writtenIn(ref: Ref): Promise<string> {
  const text = await textIn(ref);
  if (!text) return '';
  const [about, name] = await Promise.all([attributesOf(ref), nameOf(ref)]);
  const isHint = text === hintFrom(about) || (about['name-from'] === 'placeholder' && text === tidy(name));
  return isHint ? '' : text;
}

/** What an empty field shows, or else the control's tooltip. */
export async function hintOf(ref: Ref): Promise<string> {
  const [about, description, name] = await Promise.all([attributesOf(ref), descriptionOf(ref), nameOf(ref)]);
  const isNamedByHint = ['placeholder', 'title', 'tooltip'].includes(about['name-from'] ?? '');
  return tidy(hintFrom(about)) || nameInTooltip(description) || (isNamedByHint ? nameInTooltip(name) : '');
}

/** Pages draw tooltips themselves, beside the middle of a control, and keep them next to it or at their end. */
export async function drawnTooltip(ref: Ref): Promise<string> {
  const [own, { hasPages }, roles] = await Promise.all([extentsOf(ref), toolkitOf(ref), textRolesIn(ref)]);
  let page = hasPages && own.height <= HIGHEST_INPUT ? await holderOf(ref, rolesOf('Document')) : null;
  if (!page) return '';
  while ((await childCountOf(page)) === 1) page = await childOf(page, 0);
  const count = await childCountOf(page);
  const texts: PlacedText[] = [];
  const next = await nextOf(ref);
  const layers = next && controlTypeOf(await roleOf(next)) === 'ToolTip' ? [next] : [];
  for (let index = Math.max(0, count - LAYERS); index < count; index++)
    layers.push(await childOf(page, index));
  for (const layer of layers) {
    // Firefox does not count as showing what no click can meet.
    for (const control of [layer, ...(await matchesIn(layer, { roles, limit: FIRST_TEXTS }))])
      texts.push(...(await textsOf({ control, bounds: await extentsOf(control) })));
  }
  const tooltip = texts.find(({ text, bounds }) => {
    const [one, other] = [centerOf(bounds), centerOf(own)];
    const isNear = intersect(bounds, growRect(own, FARTHEST)) && !intersect(bounds, own);
    const offMiddle = Math.min(Math.abs(one.x - other.x), Math.abs(one.y - other.y));
    return isNear && offMiddle <= UNEVEN && !isSymbol(text);
  });
  return nameInTooltip(tooltip?.text ?? '');
}
