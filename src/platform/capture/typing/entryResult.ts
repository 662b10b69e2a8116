// Works out what an entry has written, from the text of the field that shows it.
import { setTimeout } from 'node:timers/promises';
import { unionRects } from '@shared/rects';
import type { Turns } from '@shared/turns';
import { type Field, isInSheet } from '../programs/field';
import type { Holder, KeyboardFocus } from '../programs/keyboardFocus';
import { isPasswordField } from '../programs/tree';
import type { HookEvent, NativeElement } from '../types';
import { within } from '../within';
import type { EndKey, Entry } from './entry';
import type { FieldPlaces } from './fieldPlaces';
import { typedPart } from './followedText';
import type { MaskedFields } from './maskedFields';
import { commandIn, type Terminals } from './terminals';

/** A busy program shows what was typed, and where, only then. */
const PATIENCE_MS = 500;
const LOOK_AGAIN_MS = 20;
const NAMING_MS = 1500;
/** How soon a key opens a field, such as the editor of a cell. */
const OPENING_MS = 200;
/** How soon a field shows the entry that was chosen from its list. */
const CHOICE_MS = 250;
/** In programs that say nothing about their fields a single key is more likely a command. */
const FEWEST_BLIND_KEYS = 2;
/** So much of what was typed last must show before the text counts as complete. */
const LONGEST_TAIL = 8;

/** What an event says of the entry. */
export interface EntryResult extends Pick<HookEvent, 'typedText' | 'secret'> {
  field: { element: NativeElement; text: string | null } | null;
}

interface Uses {
  focus: KeyboardFocus;
  places: FieldPlaces;
  terminals: Terminals;
  masked: MaskedFields;
  turns: Turns;
  excludeExisting: boolean;
}

/** Where the field is not known for sure: the text may be a password. */
export const WITHOUT_TEXT: EntryResult = { field: null, secret: false };

/** Some editors keep marks of their own in the field that gets the keys. */
const visible = (text: string | null | undefined) => (text && /[^\s\p{C}]/u.test(text) ? text : undefined);

/** Some pages turn the letters of an ordinary field into dots. */
const isDots = (text: string) => /^[•●◦■∙*]+$/.test(text);

/** Null when nothing came of the entry. */
export async function resultOf(
  entry: Entry,
  endKey: EndKey | undefined,
  uses: Uses,
): Promise<EntryResult | null> {
  const { places, terminals, masked, turns } = uses;
  const found = await turns.run('typing', () => textsOf(entry, endKey, uses));
  if (found === undefined) return entry.keys < FEWEST_BLIND_KEYS ? null : WITHOUT_TEXT;
  if (!found) return null;
  const { holders, texts } = found;
  const first = holders[0]!;
  if (terminals.is(first)) return resultInTerminal(first, entry, endKey, uses);
  if (entry.keys === 0) return null;
  const elements = (await Promise.all(holders.map(places.elementOf))).filter((one) => one !== null);
  const element = elements.length > 0 ? withAddress(joined(elements), first.field) : null;
  const isSecret =
    texts.includes('hidden') ||
    elements.some(({ isPassword }) => isPassword) ||
    (await Promise.all(holders.map(isHidden))).includes(true);
  if (isSecret)
    return { field: element && { element: { ...element, isPassword: true }, text: null }, secret: true };
  if (await masked.mayHide(first)) return { field: element && { element, text: null }, secret: false };
  const shown = texts.filter((text) => text !== null && text !== 'hidden');
  if (!(element || isCell(first)) || shown.length < texts.length) return WITHOUT_TEXT;
  const isOld = shown.every((text) => text.isOld);
  if (isOld && !entry.line.before) return null;
  const whole = shown.map((text) => text.whole).join('');
  const part = shown.map((text) => text.part).join('');
  const typed = isCell(first) ? inCell(isOld ? '' : whole, entry) : part;
  // The Enter that sends a message off may write a new line first.
  const typedText = visible(endKey === 'enter' ? typed.trimEnd() : typed);
  return { field: element && { element, text: whole }, secret: false, typedText };
}

/** What shows the text, and that; otherwise as `holderOf`. */
async function textsOf(entry: Entry, endKey: EndKey | undefined, uses: Uses) {
  const { focus, terminals, excludeExisting } = uses;
  const first = await holderOf(entry, uses);
  if (!first) return first;
  if (terminals.is(first)) return { holders: [first], texts: [] };
  if (endKey === 'enter' && entry.isChoosing) await setTimeout(CHOICE_MS);
  await focus.settled();
  const holders = continued(focus.since(first));
  const tail = holders.length > 1 ? '' : tailOf(entry);
  const texts = await Promise.all(holders.map((holder) => textIn(holder, entry, tail, excludeExisting)));
  return { holders, texts };
}

/** What got the text: one field, the last of those that took its place meanwhile, or the boxes of a code. */
function continued([first, ...others]: readonly Holder[]): Holder[] {
  let holders = [first!];
  for (const holder of others) {
    if (!holder.continues) break;
    holders = holder.continues === 'same' ? [...holders.slice(0, -1), holder] : [...holders, holder];
  }
  return holders;
}

const joined = (elements: readonly NativeElement[]): NativeElement => {
  const [first, ...others] = elements as [NativeElement, ...NativeElement[]];
  if (others.length === 0) return first;
  const label = others.every((other) => other.label === first.label) ? first.label : '';
  const bounds = unionRects([first.bounds, ...others.map(({ bounds }) => bounds)]);
  return { ...first, name: label && first.name, label, bounds, textBounds: undefined };
};

/** The end key may have taken the field off the screen. */
async function isHidden({ field }: Holder): Promise<boolean> {
  if (!field) return false;
  return field.isPassword || within(PATIENCE_MS, isPasswordField(field.ref), false).catch(() => false);
}

/** Null where the field does not answer any more. */
async function textIn(holder: Holder, { taken }: Entry, tail: string, excludeExisting: boolean) {
  if (await isHidden(holder)) return 'hidden';
  const content = taken?.holder === holder ? taken.content : await holder.text?.complete(tail);
  if (!content) return isCell(holder) ? { whole: '', part: '', isOld: false } : null;
  const whole = content.letters.join('');
  if (isDots(whole)) return 'hidden';
  const isPart = holder.field?.kind === 'page' || excludeExisting;
  const isOld = holder.continues !== 'same' && content.before?.join('') === whole;
  return { whole, part: isPart ? typedPart(content) : whole, isOld };
}

/** The editor over a cell is called "Cell B12", in the person's language. */
function withAddress(element: NativeElement, field?: Field | null): NativeElement {
  if (field?.kind !== 'editor') return element;
  const [address] = /[A-Z]+\d+$/.exec(field.name) ?? [''];
  return { ...element, name: address, label: address };
}

const isCell = ({ field }: Holder) => isInSheet(field);

/** What must show before the text is complete. An entry that is chosen from a list takes the place of what was typed. */
export const tailOf = ({ line, isChoosing }: Entry) =>
  isChoosing ? '' : Array.from(line.before).slice(-LONGEST_TAIL).join('');

/** The cell of a formula shows its result, and one that is still being edited what it held before. */
const inCell = (stored: string, { line }: Entry) =>
  line.before.startsWith('=') || !stored ? line.before + line.after : stored;

/**
 * What shows the text, null when it went to something that takes none, and undefined where that is not known. Keys can be
 * heard before or after the program tells of the keyboard, so the text decides.
 */
async function holderOf(
  { first, taken }: Entry,
  { focus, terminals }: Uses,
): Promise<Holder | null | undefined> {
  let holders: readonly Holder[] = [];
  let shown: Holder | undefined;
  const start = Date.now();
  for (; Date.now() - start < (shown ? NAMING_MS : PATIENCE_MS); await setTimeout(LOOK_AGAIN_MS)) {
    holders = focus.since(first);
    shown = holders.find(
      (holder) =>
        holder === taken?.holder ||
        terminals.is(holder) ||
        (isDate(holder) ? holder.text?.differs() : showsText(holder)),
    );
    // A sheet tells right after an entry which cell it was.
    const isNamed = shown && (!isCell(shown) || shown.field?.kind === 'cell');
    const found = isNamed
      ? shown
      : shown && holders.slice(holders.indexOf(shown)).find(({ field }) => field?.kind === 'cell');
    if (found) return found;
    if (holders.every(({ field }) => field === null) && Date.now() - start > OPENING_MS) return null;
  }
  if (shown) return shown;
  const hidden = await Promise.all(
    holders.map(
      async ({ ref }) => ref !== null && within(PATIENCE_MS, isPasswordField(ref), false).catch(() => false),
    ),
  );
  const password = holders[hidden.indexOf(true)];
  return password ?? (holders.some(({ field }) => field === undefined) ? undefined : null);
}

export const showsText = (holder: Holder) =>
  isCell(holder)
    ? holder.isEdited || holder.field?.kind === 'editor'
    : // Firefox tells of no change in a field that its page builds anew with each letter.
      holder.continues === 'same' || (holder.text?.hasChanged ?? false);

/** A date or time. One of its parts has the keyboard, and Chromium does not tell of changes in them. */
export const isDate = ({ ref, field }: Holder) => ref !== null && !!field && field.ref !== ref;

async function resultInTerminal(
  holder: Holder,
  { line, keys, command: typed }: Entry,
  endKey: EndKey | undefined,
  uses: Uses,
): Promise<EntryResult | null> {
  const [command, element] = await Promise.all([
    typed && commandIn(typed, line, keys > 0),
    uses.places.elementOf(holder),
  ]);
  // A program that reads lines without a prompt only moves the caret, and no terminal tells of that.
  uses.terminals.refresh(holder);
  // Keys that move through a list, and the Enter that opens an entry of it.
  if (keys === 0 && (command === null || endKey !== 'enter')) return null;
  const field = element && { element, text: null };
  // Keys that rule a pager or an editor do not show either.
  const secret = command === null && endKey === 'enter';
  return { field, secret, typedText: visible(command) };
}
