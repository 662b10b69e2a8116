// Reads what a web control shows. Browsers also put into its name what only explains it or cannot be seen.
import type { PhysicalRect } from '../../types';
import { centerOf, covers, holds, intersect } from '../rects';
import { Budget } from './budget';
import { ask, type Ref, read } from './bus';
import { extentsOf, textExtents } from './extents';
import { CHILD, isDate, tidy } from './names';
import { BOX_TYPES, controlTypeOf, FIELD_TYPES, hasState, ROLE, STATE } from './roles';
import { isBadge, isOnOwnGround, isSmaller } from './textLook';
import { attributesOf, childCountOf, childrenOf, nameOf, roleOf, statesOf, toolkitOf } from './tree';

const SEARCH_MS = 800;
const DEEPEST = 8;
const MOST_CHILDREN = 30;
const MOST_PICTURES = 5;
const LONGEST_TEXT = 500;
/** Texts and fields for screen readers alone are made as small as this. */
const UNSEEN = 2;
const WIDE_GAP = 20;
const NARROWEST_BLANK = 4;
/** Lines can touch. */
const SAME_LINE = 3;
const HIGHEST_RISE = 8;
const BREAK = '\n';
const LETTER = /\p{L}/u;
const RIGHT_TO_LEFT = /[\u0590-\u08ff]/;
/** Stands around the text of a link. */
const LINK = '\u0001';
/** Says of what kind something is, as "GET" and "In Progress" do on a ground of their own before a text. */
const KIND = /^(?:\s*\p{Lu}\p{L}{1,10}){1,2}\s*$/u;
/** Before a text that lies over a picture, as "Sale" does over that of a product, or aside, and before such a kind. */
const OVER = '\u0002';
/** Before a heading. Of a card with one, a smaller line above it only says of what kind it is. */
const TITLE = '\u0003';
/** Of a heading, but not its state, which stands aside. */
const TITLE_LINE = new RegExp(`^(?!${OVER})(?=.*\\S)`, 'gm');
/** Behind a caption: "(FAQ)". */
const HELP = /(?<=\S)\s*\(\s*\u0001[^\u0001]*\u0001\s*\)/g;
const HOLDING = [...BOX_TYPES, 'List'];
/** In a badge: how much there is to see. */
const COUNT = /^\s*\d{1,4}\+?\s*$/;
/** Such a number beside a text, or somebody's initials before it. */
const BADGE =
  /(?<=^\s*)\p{Lu}{1,3}(?=\p{Lu}\p{Ll})|(?<=\p{L}(?:.*\D)?)\d{1,4}\+?(?=\s*$)|(?<=^\s*)\d{1,4}(?=\s.*\p{L})/u;
/** Classes and fonts that draw a picture in place of a word. */
const PICTURE_CLASS = /material[ -](?:icons|symbols)/i;
const PICTURE_FONT = /icons|symbols/i;
const PICTURE_WORD = /^[a-z][a-z_\d]{2,}$/;
const NARROW_LETTER = /[fijlrt]/g;
/** Drawn before or after a text, as between the links of a path: "Home/". */
const SIGN_BEFORE = /^\s*[-–−+/|<>«»‹›·•](?=\S)/u;
const SIGN_AFTER = /(?<=\S)[/|<>«»‹›·•]\s*$/u;

/** Pages also move such texts out at the left. */
export const isUnseen = ({ x, width, height }: PhysicalRect) =>
  width <= UNSEEN || height <= UNSEEN || x + width <= 0;

/** What a part of a page shows, block by block, without what its fields hold: first headings, last what lies over pictures. */
export async function shownBlocks(ref: Ref): Promise<string[]> {
  const budget = new Budget(SEARCH_MS);
  const text = await textIn(ref, budget, 0).catch(() => '');
  const lines = text.replace(HELP, '').replaceAll(LINK, '').split(BREAK);
  const rankOf = (line: string) => (line.includes(TITLE) ? 0 : line.includes(OVER) ? 2 : 1);
  const ordered = lines.sort((one, other) => rankOf(one) - rankOf(other));
  const blocks = ordered.map((line) => tidy(line.replaceAll(OVER, '').replaceAll(TITLE, '')));
  // A style sheet may add the colon after a caption.
  return blocks.filter((block) => block && block !== ':');
}

async function textIn(ref: Ref, budget: Budget, depth: number): Promise<string> {
  const [text, count, states] = await Promise.all([
    budget.spend(async () => withoutBadge(ref, await withoutAddedSigns(ref, await ownText(ref)))),
    budget.spend(() => childCountOf(ref)),
    budget.spend(() => statesOf(ref)),
  ]);
  if (hasState(states, STATE.editable)) return '';
  if (count === 0 && (await budget.spend(() => isPictureWord(ref, text)))) return '';
  if (count === 0) return budget.spend(() => splitText(ref, text.replaceAll(CHILD, ' ')));
  if (count > MOST_CHILDREN || depth === DEEPEST) return text.replaceAll(CHILD, ' ');
  const children = await budget.spend(() => childrenOf(ref));
  const told = await Promise.all(
    children.map((child) => partOf(child, budget, depth + 1).catch(() => NOTHING)),
  );
  const isChromium = (await budget.spend(() => toolkitOf(ref))) === 'Chromium';
  const whole = await budget.spend(() => extentsOf(ref));
  // Firefox has no nodes for bare text, which stands between the children; Chromium has.
  const texts = text.split(CHILD);
  const between = texts.length === children.length + 1 ? await withoutPictureWords(ref, texts, budget) : [];
  const parts = shownAmong(told, between, isChromium ? whole : undefined);
  const content = { ref, text, whole, children, parts, between };
  const badges = await badgesIn(content, budget);
  const worded = parts.flatMap((part, index) => (LETTER.test(part.text) ? [index] : []));
  const { kinds, isSmall } = await kindsIn(content, worded, budget);
  const pictures = parts.filter(({ isPicture }) => isPicture);
  const joined = parts.map((part, index) => {
    const before = parts.slice(0, index).findLast((one) => one !== NOTHING);
    const isSplit = isFarFrom(part, before) || isOnOwnLine(part, before, between[index]);
    const isApart = badges[index] || ((isSplit || badges[index - 1]) && !between[index]?.trim());
    const isOnPicture = part.text !== '' && pictures.some(({ bounds }) => covers(bounds, part.bounds));
    const isOver =
      isOnPicture || kinds.includes(index) || isAside(content, index) || isOutside(content, index);
    const own = isOver ? BREAK + part.text.replace(/^(?=.)/gm, OVER) + BREAK : part.text;
    const isSpaced = before?.text && part.text && gapAfter(before, part) >= NARROWEST_BLANK;
    return (between[index] ?? '') + (isApart ? BREAK : isSpaced ? ' ' : '') + own;
  });
  const all = joined.join('') + (between.at(-1) ?? '');
  // A small "Next" or the name of a brand stands above a title.
  return isSmall && !isAside(content, worded[0]!)
    ? all.replace(/^(\P{L}*.*\S)\s*\n\s*(?=\p{L})/u, '$1 ')
    : all;
}

/** What a part of a page holds. */
interface Content {
  ref: Ref;
  text: string;
  whole: PhysicalRect;
  children: readonly Ref[];
  parts: readonly Part[];
  /** The bare texts before, between and after the parts. */
  between: readonly string[];
}

/** Leaves out what is only for screen readers, the signs of a style sheet and shortcuts. `around` is known in Chromium. */
function shownAmong(told: readonly Part[], between: readonly string[], around?: PhysicalRect): Part[] {
  const words = told.map(({ text, isKey }, index) => (between[index] ?? '') + (isKey ? '' : text));
  return told.map((part, index) => {
    const isDrawn = around !== undefined && isAddedSign(part, told[index - 1], told[index + 1]);
    const isUnread = told.some((other) => other !== part && isForReaders(part, other, around));
    const sides = [words.slice(0, index + 1), [...words.slice(index + 1), between.at(-1) ?? '']];
    const isShortcut = part.isKey && !sides.every((side) => LETTER.test(side.join('')));
    return isDrawn || isUnread || isShortcut ? NOTHING : part;
  });
}

/** Which parts are numbers in badges, or words in smaller ones behind a text, such as "New". */
const badgesIn = ({ ref, text, children, parts, between }: Content, budget: Budget): Promise<boolean[]> =>
  Promise.all(
    parts.map(async (part, index) => {
      const before = between[index] || parts[index - 1]?.text;
      const isWord = !COUNT.test(part.text);
      if (isWord ? !before || !KIND.test(part.text) : !before && parts.length === 1) return false;
      const end = index === parts.length - 1 && text.endsWith(CHILD) ? text.length - 2 : 0;
      const beside = () => (before ? lookOf(ref, end) : lookOf(children[index === 0 ? 1 : index - 1]!));
      const looks = [() => lookOf(children[index]!), beside].map((look) => budget.spend(look));
      const [own = {}, other = {}] = await Promise.all(looks).catch(() => []);
      return isWord
        ? isSmaller(own, other) && isOnOwnGround(own, other)
        : isBadge(own, other, /\s$/.test(before ?? ''));
    }),
  );

interface Kinds {
  /** The texts above a title that say of what kind the thing is. */
  kinds: readonly number[];
  /** Whether a smaller text above the title belongs to it. */
  isSmall: boolean;
}

async function kindsIn(
  { ref, text, children, parts, between }: Content,
  [first = -1, next = -1, third = -1]: readonly number[],
  budget: Budget,
): Promise<Kinds> {
  const end = next < 0 ? parts.length : next;
  const bare = between.slice(first + 1, end + 1).find((one) => LETTER.test(one));
  if (first < 0 || (bare === undefined && next < 0)) return { kinds: [], isSmall: false };
  const looks = [
    () => lookWithin(children[first]!),
    () => (bare ? lookOf(ref, text.indexOf(bare.trim())) : lookWithin(children[next]!)),
    async () => (bare || third < 0 ? {} : lookWithin(children[third]!)),
  ];
  const [own = {}, other = {}, last = {}] = await Promise.all(looks.map((look) => budget.spend(look)));
  if (isSmaller(own, last) && isSmaller(other, last)) return { kinds: [first, next], isSmall: false };
  const kind = parts[first]!.text;
  const isKind = isDate(tidy(kind)) || (KIND.test(kind) && isOnOwnGround(own, other));
  const isSmall = isSmaller(own, other);
  return { kinds: isSmall && isKind ? [first] : [], isSmall: isSmall && !isKind };
}

/** The font and the colours of a text, where it begins or at another letter. */
export const lookOf = (ref: Ref, at = 0): Promise<Record<string, string>> =>
  ask<Record<string, string>>(ref, 'Text.GetAttributeRun', 'ib', at, true).catch(() => ({}));

/** Of the first text in a part of a page. */
async function lookWithin(ref: Ref): Promise<Record<string, string>> {
  const isHeld = (await ownText(ref)).startsWith(CHILD);
  return isHeld ? lookWithin((await childrenOf(ref))[0]!) : lookOf(ref);
}

/** Chromium tells what a style sheet adds to a text as a text of its own. */
function isAddedSign({ text }: Part, before?: Part, after?: Part): boolean {
  const isAdded = before
    ? !after && SIGN_AFTER.test(before.text + text)
    : SIGN_BEFORE.test(text + (after?.text ?? ''));
  return isAdded && text.trim().length === 1;
}

/** Firefox tells which letters a style sheet has added. */
async function withoutAddedSigns(ref: Ref, text: string): Promise<string> {
  let own = text;
  for (const sign of [SIGN_BEFORE, SIGN_AFTER]) {
    const { 0: added = '', index = 0 } = sign.exec(text) ?? {};
    const isAdded = added && (await lookOf(ref, index + added.search(/\S/)))['auto-generated'] === 'true';
    if (isAdded) own = own.replace(sign, ' '.repeat(added.length));
  }
  return own;
}

/** Firefox tells what stands in a badge as a part of the text beside it. */
async function withoutBadge(ref: Ref, text: string): Promise<string> {
  const { 0: badge = '', index: at = 0 } = BADGE.exec(text) ?? {};
  if (!badge || (await toolkitOf(ref)) !== 'Gecko') return text;
  const [before, after] = [text.slice(0, at), text.slice(at + badge.length)];
  const beside = (before + ' '.repeat(badge.length) + after).search(/\p{L}/u);
  const [own, other] = await Promise.all([at, beside].map((offset) => lookOf(ref, offset)));
  return isBadge(own!, other!, at > 0) ? before + BREAK + badge + BREAK + after : text;
}

/** Whether a font draws this word as a picture: no word of more than three letters fits into a square. */
async function isPictureWord(ref: Ref, text: string, start = 0): Promise<boolean> {
  const word = text.trim();
  if (!PICTURE_WORD.test(word) || word.replace(NARROW_LETTER, '').length < 2) return false;
  const { 'family-name': font = '' } = await lookOf(ref, start);
  if (PICTURE_FONT.test(font)) return true;
  if (word.length <= 3) return false;
  // Chromium tells no places of letters.
  const isText = (await roleOf(ref)) === ROLE.static;
  const { width, height } = await (isText ? extentsOf(ref) : textExtents(ref, start, start + text.length));
  return width > UNSEEN && width <= height + 1;
}

/** Style sheets add such words too, and Firefox tells them with the text of the part. */
const withoutPictureWords = (ref: Ref, bare: readonly string[], budget: Budget) =>
  Promise.all(
    bare.map(async (text, index) => {
      const start = bare.slice(0, index).join(CHILD).length + Math.min(index, 1);
      return (await budget.spend(() => isPictureWord(ref, text, start))) ? '' : text;
    }),
  );

/** Some libraries hide the word from readers, but name the picture after it. */
async function wordOfPicture(ref: Ref): Promise<string[]> {
  const [name, about] = await Promise.all([nameOf(ref), attributesOf(ref)]);
  return PICTURE_WORD.test(name) && PICTURE_CLASS.test(about.class ?? '') ? [name] : [];
}

/** The words that a part of a page shows as pictures. Its name has them too. */
export async function pictureWords(ref: Ref, budget = new Budget(SEARCH_MS), depth = 0): Promise<string[]> {
  const count = await budget.spend(() => childCountOf(ref));
  if (count === 0) {
    const text = await budget.spend(() => ownText(ref));
    if (text === '') return budget.spend(() => wordOfPicture(ref));
    return (await budget.spend(() => isPictureWord(ref, text))) ? [text.trim()] : [];
  }
  if (count > MOST_PICTURES || depth === DEEPEST) return [];
  const children = await budget.spend(() => childrenOf(ref));
  return (await Promise.all(children.map((child) => pictureWords(child, budget, depth + 1)))).flat();
}

/** Firefox tells what a style sheet adds to a text as a part of it, which can stand far away: "RomePress to select". */
async function splitText(ref: Ref, text: string): Promise<string> {
  const seam = /(?<=\p{Ll})\p{Lu}/u.exec(text)?.index;
  if (!seam || (await toolkitOf(ref)) !== 'Gecko') return text;
  const [last, first] = await Promise.all([
    textExtents(ref, seam - 1, seam),
    textExtents(ref, seam, seam + 1),
  ]);
  const isApart = first.x - last.x - last.width > WIDE_GAP;
  return isApart ? text.slice(0, seam) + BREAK + text.slice(seam) : text;
}

interface Part {
  text: string;
  bounds: PhysicalRect;
  isPicture?: boolean;
  /** Of a shortcut, which says nothing about its button unless a sentence names it: "Type / to search". */
  isKey?: boolean;
}

const NOTHING: Part = { text: '', bounds: { x: 0, y: 0, width: 0, height: 0 } };

/** A margin moves texts for screen readers a pixel away from where the shown text begins. */
const isMoved = (own: PhysicalRect, other: PhysicalRect) => own.x < other.x && own.x >= other.x - UNSEEN;

/**
 * Chromium tells where a text for screen readers alone would stand if it were not cut off: over an end of the text beside
 * it, and a little higher, or right behind it and beyond the end of what holds both. There it may have a line for each
 * word. In a flexible line it begins at the middle of the shown text, or at the lower edge of what holds both.
 */
function isForReaders(part: Part, beside: Part, around?: PhysicalRect): boolean {
  const { text, bounds } = part;
  const rise = beside.bounds.y - bounds.y;
  const lines = Math.round(bounds.height / beside.bounds.height);
  const isAlike = lines > 0 && Math.abs(bounds.height - lines * beside.bounds.height) <= lines;
  const isLevel = isMoved(bounds, beside.bounds)
    ? -rise <= beside.bounds.height / 2 + 1
    : rise > 0 && bounds.x >= beside.bounds.x && !isMoved(beside.bounds, bounds);
  const isOver = isLevel && rise <= HIGHEST_RISE && intersect(bounds, beside.bounds) !== null;
  const isHeld = around !== undefined && !isUnseen(around);
  const isBeyond = isHeld && bounds.x > around.x + around.width - UNSEEN;
  const toEdge = isHeld ? around.y + around.height - bounds.y : Infinity;
  // What shows can stand right below what holds it.
  const isAtEdge = toEdge < HIGHEST_RISE && (toEdge > 0 || isMoved(bounds, beside.bounds));
  // A blank stands between words that show beyond it.
  const isRightBehind = rise === 0 && isBeyond && Math.abs(gapAfter(beside, part)) < UNSEEN;
  return (
    ((isAlike && (isOver || isRightBehind)) || isAtEdge) && text.trim() !== '' && beside.text.trim() !== ''
  );
}

const gapAfter = (before: Part, { bounds }: Part) => bounds.x - before.bounds.x - before.bounds.width;

const isLeftOf = ({ text, bounds: { x, y, height } }: Part, { bounds }: Part) =>
  LETTER.test(text) && x < bounds.x && y < bounds.y + bounds.height && y + height > bounds.y;

/** Pages put what stands at the right end of a line before the text of the line, such as "4 minutes ago". */
function isAside({ text, whole, parts, between }: Content, index: number): boolean {
  const part = parts[index]!;
  const { x, width } = part.bounds;
  const isAtEnd = x > centerOf(whole).x && x + width > whole.x + whole.width - WIDE_GAP;
  const words = parts.map((one) => one.text).join('') + text;
  if (part.text.trim() === '' || !isAtEnd || RIGHT_TO_LEFT.test(words)) return false;
  const hasText = (bare = '', others: readonly Part[]) =>
    LETTER.test(bare) || others.some((other) => isLeftOf(other, part));
  // Words within a sentence have some of it before them.
  return (
    !hasText(between[index], parts.slice(0, index)) &&
    hasText(between.slice(index + 1).join(''), parts.slice(index + 1))
  );
}

/**
 * Tooltips that a page draws itself are often parts of what they explain, above or below it. A text that does not fit runs
 * on beside its box.
 */
function isOutside({ whole, parts, between }: Content, index: number): boolean {
  const isHeld = ({ bounds }: Part) => holds(whole, { x: whole.x, y: centerOf(bounds).y });
  const isText = (part: Part) => LETTER.test(part.text) && isHeld(part);
  return !isHeld(parts[index]!) && (between.some((bare) => LETTER.test(bare)) || parts.some(isText));
}

/** The keys of a menu entry stand at the other end of its line. */
const isFarFrom = (part: Part, before: Part | undefined) =>
  part.text !== '' && Boolean(before?.text) && gapAfter(before!, part) > WIDE_GAP;

/** Chromium leaves out most of the boxes around texts. What begins a line without a blank before it had one. */
function isOnOwnLine({ text, bounds }: Part, before: Part | undefined, between = ''): boolean {
  if (text === '' || !before?.text) return false;
  const isBelow = bounds.y >= before.bounds.y + before.bounds.height - SAME_LINE;
  return isBelow && !/\s/.test(before.text.at(-1) + between + text[0]);
}

async function partOf(ref: Ref, budget: Budget, depth: number): Promise<Part> {
  const [role, bounds, about] = await Promise.all([
    budget.spend(() => roleOf(ref)),
    budget.spend(() => extentsOf(ref)),
    budget.spend(() => attributesOf(ref)),
  ]);
  if (isUnseen(bounds) || PICTURE_CLASS.test(about.class ?? '')) {
    // A line break has no width either.
    const isBreak = (await budget.spend(() => ownText(ref))) === BREAK;
    return isBreak ? { text: BREAK, bounds } : NOTHING;
  }
  // Firefox tells a caption with its value as a list.
  const type = controlTypeOf(role);
  if (FIELD_TYPES.includes(type)) return { text: BREAK, bounds };
  if (HOLDING.includes(type) && about.tag !== 'dl') return NOTHING;
  const shown = await textIn(ref, budget, depth);
  if (shown === '') return { text: shown, bounds, isPicture: controlTypeOf(role) === 'Image' };
  // What a button says is no part of the text before it, as in "Password [       ] [Show]".
  if (controlTypeOf(role) === 'Button') return { text: `${BREAK}${shown} `, bounds };
  if (role === ROLE.heading) return { text: BREAK + shown.replace(TITLE_LINE, TITLE) + BREAK, bounds };
  const text = controlTypeOf(role) === 'Hyperlink' ? LINK + shown + LINK : shown;
  const isKey = about.tag === 'kbd';
  if (!about.display || about.display === 'inline' || role === ROLE.static) return { text, bounds, isKey };
  const isInline = about.display.startsWith('inline') && !COUNT.test(text);
  return { text: isInline ? ` ${text} ` : BREAK + text + BREAK, bounds, isKey };
}

/** In Firefox, a click on a text meets the whole line of the page that holds it. */
export const holdsBareText = async (ref: Ref) =>
  (await toolkitOf(ref)) === 'Gecko' && /[\p{L}\p{N}]/u.test(await ownText(ref));

export async function ownText(ref: Ref): Promise<string> {
  const length = await read<number>(ref, 'Text.CharacterCount').catch(() => 0);
  return length > 0 ? ask<string>(ref, 'Text.GetText', 'ii', 0, Math.min(length, LONGEST_TEXT)) : '';
}

/** Where a text stands within a part of a page. */
export async function placeOfText(ref: Ref, text: string, depth = 0): Promise<PhysicalRect | null> {
  const [own, children, toolkit] = await Promise.all([ownText(ref), childrenOf(ref), toolkitOf(ref)]);
  const start = own.indexOf(text);
  // Chromium tells no places of letters.
  if (start >= 0 && toolkit === 'Gecko') return textExtents(ref, start, start + text.length);
  if (children.length === 0 || depth === DEEPEST) return start >= 0 ? extentsOf(ref) : null;
  const places = await Promise.all(children.map((child) => placeOfText(child, text, depth + 1)));
  return places.find((place) => place !== null) ?? null;
}

/** The text of a part of a page that holds others. In Firefox, each of them tells its own text, and no node just that. */
export async function textOfParts(ref: Ref, text: string, depth = 0): Promise<string> {
  if (depth === DEEPEST || !text.includes(CHILD)) return text;
  const children = await childrenOf(ref);
  const texts = await Promise.all(
    children.map(async (child) => {
      const own = await ask<string>(child, 'Text.GetText', 'ii', 0, -1).catch(() => '');
      return textOfParts(child, own, depth + 1);
    }),
  );
  const between = text.split(CHILD);
  const isBreak = (index: number) => index > 0 && index < texts.length && between[index] === '';
  return between.map((part, index) => (isBreak(index) ? BREAK : part) + (texts[index] ?? '')).join('');
}
