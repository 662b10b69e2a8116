// What a program itself calls a control: its accessible name, its label, or the text that it holds.
import type { PhysicalRect } from '../../types';
import { centerOf, covers } from '../rects';
import { ask, type Ref, read } from './bus';
import { extentsOf, relatedTo } from './extents';
import { deepestAt } from './pointing';
import { controlTypeOf, ROLE, rolesOf, SHOWING_TEXT } from './roles';
import { toolkitOf } from './toolkit';
import { ancestorsOf, attributesOf, descriptionOf, nameOf, roleOf, sameRef } from './tree';
import { visibleControls } from './visibleControls';
import { isSymbol, nameInTooltip, tidy } from './words';

/** The first ones may be empty. */
const FIRST_TEXTS = 3;
const LONGEST_TEXT = 100;
const HIGHEST = 15;
/** For a border and for the arrow of a drop-down list. */
const WRAPPER_ROOM = { width: 60, height: 12 };
const TEXTS = [ROLE.label, ROLE.static, ROLE.heading, ROLE.paragraph, ROLE.tableCell];

/** The name that the program gives a control, as far as it is meant for people. */
export async function ownName(ref: Ref, controlType: string): Promise<string> {
  const name = await nameOf(ref);
  if (!name) return '';
  const { wordIn } = await toolkitOf(ref);
  const word = tidy(await wordIn(name, ref, controlType));
  if (await isHint(ref, name)) return '';
  const isInPage = SHOWING_TEXT.includes(controlType) && (await toolkitOf(ref)).hasPages;
  return isInPage ? withoutPictures(word, ref) : word;
}

/** Pages name a button after the picture in it as well: "filter Filter tasks". */
async function withoutPictures(name: string, ref: Ref): Promise<string> {
  const pictures = await visibleControls(ref, { roles: rolesOf('Image'), limit: FIRST_TEXTS });
  const names = (await Promise.all(pictures.map(nameOf))).filter(Boolean);
  const words = names.reduce((rest, picture) => rest.replace(` ${picture} `, ' '), ` ${name} `);
  return words.trim() || name;
}

/** Browsers name what has no caption after its hint or tooltip. */
async function isHint(ref: Ref, name: string): Promise<boolean> {
  const about = await attributesOf(ref);
  return ['placeholder', 'title', 'tooltip'].includes(about['name-from'] ?? '') || name === hintFrom(about);
}

const hintFrom = (attributes: Record<string, string>) =>
  attributes['placeholder-text'] || attributes.placeholder || '';

/** The label that the program has tied to a control. */
export async function tiedLabel(ref: Ref): Promise<string> {
  const labels = (await relatedTo(ref, 'labelledBy')).filter((label) => !sameRef(label, ref));
  if (labels.length === 0) return '';
  const own = await extentsOf(ref);
  const texts = labels.map(async (label) => {
    // Qt counts the group around a control as its label.
    if (covers(await extentsOf(label), own)) return '';
    return (await nameOf(label)) || textIn(label);
  });
  return tidy([...new Set(await Promise.all(texts))].join(' '));
}

/** Composite controls carry their name on the outside, and the field and the button in them have none. */
export async function outerName(ref: Ref): Promise<string> {
  const own = await extentsOf(ref);
  let top = ref;
  for await (const around of ancestorsOf(ref, HIGHEST)) {
    const name = await nameAround(around, own);
    if (name) return name;
    top = around;
    if (controlTypeOf(await roleOf(around)) === 'Window') break;
  }
  // The fields in LibreOffice's toolbars do not name their item as an ancestor.
  const holder = await deepestAt(top, centerOf(own));
  return holder && !sameRef(holder, ref) ? nameAround(holder, own) : '';
}

async function nameAround(holder: Ref, own: PhysicalRect): Promise<string> {
  const [bounds, role] = await Promise.all([extentsOf(holder), roleOf(holder)]);
  // An editor fills the page of its tab.
  if (controlTypeOf(role) === 'TabItem') return '';
  const isTight =
    bounds.width <= own.width + WRAPPER_ROOM.width && bounds.height <= own.height + WRAPPER_ROOM.height;
  return isTight && covers(bounds, own) ? ownName(holder, controlTypeOf(role)) : '';
}

/** The text that a button or an entry of a list holds, as far as people read it first. */
export async function heldText(ref: Ref): Promise<string> {
  const text = await textIn(ref);
  if (text) return text;
  const parts = await visibleControls(ref, { roles: TEXTS, limit: FIRST_TEXTS });
  const texts = await Promise.all(parts.map(async (part) => tidy(await nameOf(part)) || textIn(part)));
  return texts.find((one) => !isSymbol(one)) ?? '';
}

/** Empty for a long one, and where other controls stand in it. */
export async function textIn(ref: Ref): Promise<string> {
  const length = await read<number>(ref, 'Text.CharacterCount').catch(() => 0);
  if (length === 0 || length > LONGEST_TEXT) return '';
  const text = await ask<string>(ref, 'Text.GetText', 'ii', 0, length).catch(() => '');
  return text.includes('\ufffc') ? '' : tidy(text);
}

/** What an empty field shows, or else the control's tooltip. */
export async function hintOf(ref: Ref): Promise<string> {
  const [about, description, name] = await Promise.all([attributesOf(ref), descriptionOf(ref), nameOf(ref)]);
  const isNamedByHint = ['placeholder', 'title', 'tooltip'].includes(about['name-from'] ?? '');
  return tidy(hintFrom(about)) || nameInTooltip(description) || (isNamedByHint ? nameInTooltip(name) : '');
}
