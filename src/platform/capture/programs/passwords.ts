// Knows the fields for passwords, also once somebody lets them show. To do so, many pages put another field in their place.
import type { PhysicalRect } from '../../types';
import { withoutSecrets } from '../addressSecrets';
import { matching } from '../matching';
import { centerOf, holds } from '../rects';
import { keepsLetters, type Patch, patchOf } from '../screen/patch';
import type { DesktopWindow } from '../screen/windows';
import type { NativeElement } from '../types';
import { Budget } from './budget';
import { ask, askingOnce, listen, type Ref, read } from './bus';
import { busMap } from './busMaps';
import { extentsOf, isShown } from './extents';
import { type Frame, frameOf, windowAround } from './frame';
import { labelOf } from './label';
import { type Placement, toProgram, toScreen } from './placement';
import { smallestOf } from './pointing';
import {
  controlTypeOf,
  FIELD_ROLES,
  hasState,
  INTERACTIVE_ROLES,
  ROLE,
  rolesOf,
  STATE,
  showsItsName,
} from './roles';
import { addressOf, noteEntered, noteTyped } from './sentPasswords';
import { textIn, textRolesIn } from './shownWords';
import { toolkitOf } from './toolkit';
import {
  ancestorsOf,
  attributesOf,
  holderOf,
  nameOf,
  notePasswordField,
  parentOf,
  roleOf,
  sameRef,
  statesOf,
  watchPasswordFields,
} from './tree';
import { PLACING_MS, type PlacedControl, placedControls, visibleControls } from './visibleControls';
import { addressPlacesIn, pageIn, webAddressOf } from './webAddress';

/** What is known of a field that hid its text. */
export interface Hidden {
  ref: Ref;
  name: string;
  /** What its page calls it, where that is told. */
  id: string;
  /** On the screen. */
  bounds: PhysicalRect;
  window: DesktopWindow;
  address: string | undefined;
  /** Where the window shows its address. Once a password was entered, the next page may have it there. */
  bars: PhysicalRect[];
  isEntered: boolean;
  /** A page takes its fields along when it goes. Null where it is not known. */
  page: Promise<Ref | null>;
  /** When it was first found to be gone. */
  goneAt?: number;
  /** Whether what is in its place was looked up long enough after that to count for good. */
  isOver?: boolean;
  /** When a field that asks for something else was first found in its place. */
  otherAt?: number;
  /** What the screen showed there while the password could be read. */
  look?: Patch;
  /** Whether the screen showed that still when the program no longer told of the field. */
  isLeftBehind?: boolean;
  /** Whether a modal dialog kept the program from telling of the field when it was asked last. */
  isBehindDialog?: boolean;
}

/** What a field tells when it is first known to be one for passwords. It may be gone when its window is asked next. */
interface Sighting {
  about: Promise<[name: string, told: PhysicalRect, id: string]>;
  page: Promise<Ref | null>;
  address: Promise<string | undefined>;
}

const MOST_KEPT = 20;
/** A program tells of the new field a moment after the old one has gone. */
const MISSED_MS = 3000;
/** By then, a new field whose name is like the old one's has long been found. */
const LEFT_MS = 30_000;
/** Programs call such a field by one of these too, whatever the person's language. */
const PASSWORD = /(?:password|passwort|passwd|passphrase|pwd|_pass)\W*\d*$/i;
/** Labels ask for anything with these: "Enter your name" follows "Enter your password" in an assistant. */
const ASKING = /\b(?:a|enter|please|the|type|your)\b/gi;
/** What programs write in place of a password's letters; the circle is for ratings, which begin like that. */
const MASKED = /^[●○•∙⬤*∗]*$/u;
/** Those of them that nobody types. */
const DOTS = /^[●•∙⬤]+$/u;
/** Fewer such signs part texts, or say that somebody is typing. */
const SHORTEST_MASK = 4;
const READING_MS = 1000;

let hidden: readonly Hidden[] = [];
/** Fields that are yet to be remembered. */
const heard = busMap<Sighting>();
/** Texts that are no fields and showed nothing but such signs. */
const masks = busMap<true>();

// A busy program is seldom looked through, and the next click may take the field away.
watchPasswordFields((ref) => {
  const key = ref.join(' ');
  if (!masks.has(key)) heard.set(key, sight(ref));
});

/** Gets to know what hides passwords in a window: a click may let one show at any moment. */
export const lookForPasswords = (window: DesktopWindow) => askingOnce(() => look(window));

async function look(window: DesktopWindow): Promise<void> {
  const frame = await frameOf(window);
  if (!frame) return;
  const roles = [...rolesOf('Edit'), ...(await textRolesIn(frame.ref))];
  const controls = await visibleControls(frame.ref, { roles, cells: false });
  const budget = new Budget(READING_MS);
  const known = await budget.map(controls, async (ref) => ({ ref, role: await roleOf(ref) }));
  const fields = known.filter(({ role }) => role === ROLE.passwordText).slice(0, MOST_KEPT);
  const address = fields.length > 0 ? await webAddressOf(window).catch(() => undefined) : undefined;
  const remembered = fields.map(async ({ ref }) => {
    const field = await remember(ref, sight(ref), frame.placement, window, address);
    if (field) await noteEntry(field);
  });
  await Promise.allSettled(remembered);
  if ((await toolkitOf(frame.ref)).hasPages)
    await budget.map(known, ({ ref, role }) => noteShownField(ref, role, frame));
  await budget.map(known, ({ ref, role }) => noteMask(ref, role));
}

/** Gets to know a field that shows a password before anybody clicks on it: another page may do so, or one that is back. */
async function noteShownField(ref: Ref, role: number, { placement }: Frame): Promise<boolean> {
  if (role === ROLE.passwordText || controlTypeOf(role) !== 'Edit') return false;
  const label = await nameOf(ref);
  // More would take too long to ask of all fields.
  const isMissed = ({ id, name, goneAt, isOver }: Hidden) =>
    id && goneAt && !isOver && mayBecome(name, label);
  const automationId = hidden.some(isMissed) ? await idOf(ref) : '';
  const isKnown = ({ name, id }: Hidden) => (name && name === label) || (id && id === automationId);
  if (!PASSWORD.test(label) && !hidden.some(isKnown)) return false;
  const [length, bounds] = await Promise.all([read<number>(ref, 'Text.CharacterCount'), extentsOf(ref)]);
  if (length === 0) return false;
  const shown = { label, automationId, controlType: 'Edit', bounds: toScreen(placement, bounds) };
  return revealsPassword(ref, shown);
}

const isMask = (text: string) => text.length >= SHORTEST_MASK && MASKED.test(text);

/** Hears of the letters and masks that come up between two looks. Answers the function that stops listening. */
export const listenForMasks = () =>
  listen(['object:text-changed'], ({ name, source, content }) => {
    if (name !== 'TextChanged') return;
    noteTyped(source).catch(() => {});
    for (const one of hidden) one.isEntered ||= sameRef(one.ref, source);
    // Pages turn each letter of a field into a dot as it is typed.
    if (typeof content !== 'string' || !(isMask(content) || DOTS.test(content))) return;
    roleOf(source)
      .then((role) => noteMask(source, role))
      .catch(() => {});
  });

/** Gets to know a text that hides a password, also in a field that its page does not tell as one for passwords. */
async function noteMask(ref: Ref, role: number): Promise<void> {
  // What it shows by now may be the password.
  if (role === ROLE.passwordText || masks.has(ref.join(' '))) return;
  const text = (showsItsName(role) && (await nameOf(ref))) || (await textIn(ref));
  if (!isMask(text)) return;
  const isField = hasState(await statesOf(ref), STATE.editable);
  if (isField && !DOTS.test(text)) return;
  // As a field, it is also looked for when the page puts another one in its place.
  if (isField) notePasswordField(ref);
  let mask = ref;
  // Pages put another text into the same part to let the password show.
  for await (const above of (await toolkitOf(ref)).hasPages ? ancestorsOf(ref) : []) {
    if ((await textIn(above)) !== text) break;
    mask = above;
  }
  masks.set(mask.join(' '), true);
  notePasswordField(mask);
}

function sight(ref: Ref): Sighting {
  const page = pageAround(ref).catch(() => null);
  const address = page.then((one) => (one ? plainAddressOf(one) : undefined)).catch(() => undefined);
  const about = Promise.all([calledOf(ref), extentsOf(ref), idOf(ref)]);
  about.catch(() => {});
  return { about, page, address };
}

async function remember(
  ref: Ref,
  { about, page }: Sighting,
  placement: Placement,
  window: DesktopWindow,
  address: string | undefined,
): Promise<Hidden | null> {
  // Browsers find it by its role without telling that.
  notePasswordField(ref);
  const known = await about;
  // Firefox tells the place of a new field a moment after the field itself.
  const [name, told, id] = known[1].width > 0 ? known : await sight(ref).about;
  if (told.width <= 0) return null;
  heard.delete(ref.join(' '));
  const others = hidden.filter((one) => !sameRef(one.ref, ref));
  const before = hidden.find((one) => sameRef(one.ref, ref));
  const bars = before?.bars.map((bar) => placeNow(before, bar, window)) ?? [];
  const isEntered = before?.isEntered ?? false;
  const bounds = toScreen(placement, told);
  // Pages that build a field anew with each letter may do so before its name is known.
  const isBefore = (one: Hidden) => one.ref[0] === ref[0] && holds(one.bounds, centerOf(bounds));
  const field: Hidden = {
    ref,
    name: name || (hidden.findLast(isBefore)?.name ?? ''),
    id,
    bounds,
    window,
    address,
    bars,
    isEntered,
    page,
  };
  hidden = [...others, field].slice(-MOST_KEPT);
  return field;
}

/** Whether it holds a password, which the next page may have in its address. */
async function noteEntry(field: Hidden): Promise<void> {
  const holdsText = await noteEntered(field.ref);
  field.isEntered ||= holdsText;
  if (field.bars.length === 0) field.bars = await addressPlacesIn(field.window);
}

/** What is known of the fields of a window. Another program may get the number of one that was closed. */
export const hiddenIn = ({ handle, pid }: DesktopWindow) =>
  hidden.filter((one) => one.window.handle === handle && one.window.pid === pid);

/** Where a place lies by now that was noted with a field. The window may have moved. */
export const placeNow = (
  { window: { bounds: before } }: Hidden,
  place: PhysicalRect,
  { bounds }: DesktopWindow,
) => ({
  ...place,
  x: place.x + bounds.x - before.x,
  y: place.y + bounds.y - before.y,
});

/** GTK's fields have no names of their own. */
const calledOf = async (ref: Ref) => (await nameOf(ref)) || labelOf(ref, 'Edit');

const idOf = async (ref: Ref) => (await attributesOf(ref)).id ?? '';

const pageAround = (ref: Ref) => holderOf(ref, [ROLE.documentWeb]);

async function plainAddressOf(page: Ref): Promise<string | undefined> {
  const address = await addressOf(page);
  return address && withoutSecrets(address);
}

/** Whether this shows a password: it is called so, or has taken the place of what hid one. */
export async function revealsPassword(
  ref: Ref,
  {
    label,
    automationId,
    controlType,
    bounds,
  }: Pick<NativeElement, 'label' | 'automationId' | 'controlType' | 'bounds'>,
): Promise<boolean> {
  if (controlType === 'Text') return masks.has((await parentOf(ref)).join(' '));
  if (controlType !== 'Edit') return false;
  const name = label || (await nameOf(ref));
  const isCalled = [name, automationId].some((one) => PASSWORD.test(one));
  // An editor is named after its file, such as "passwd".
  const isOne =
    (isCalled && !hasState(await statesOf(ref), STATE.multiLine)) ||
    (await matching(hidden, (one) => isReplaced(one, ref, name, bounds, automationId))).length > 0;
  if (isOne) notePasswordField(ref);
  return isOne;
}

async function isReplaced(
  one: Hidden,
  ref: Ref,
  label: string,
  bounds: PhysicalRect,
  id = '',
): Promise<boolean> {
  if (one.ref[0] !== ref[0] || sameRef(one.ref, ref) || !(await isGone(one))) return false;
  const isSame = one.name !== '' && one.name === label;
  const isRecent = Date.now() - one.goneAt! <= (one.name && label ? LEFT_MS : MISSED_MS);
  // A page may have moved, but calls its fields the same.
  const isInPlace = holds(one.bounds, centerOf(bounds)) || (id !== '' && id === one.id);
  if (!isSame && !(isInPlace && isRecent && mayBecome(one.name, label))) return false;
  // One that has gone itself by now has told no label.
  if (!(await isShown(ref).catch(() => false))) return false;
  const [page, before] = await Promise.all([pageAround(ref), one.page]);
  return !page || !before || sameRef(page, before) || isSamePage(one, await plainAddressOf(page));
}

const withoutPart = (address: string) => address.split('#')[0];

/** Some pages load anew to let a password show. */
const isSamePage = (one: Hidden, address = '') =>
  one.address !== undefined && withoutPart(one.address) === withoutPart(address);

async function isGone(one: Hidden): Promise<boolean> {
  const isThere = await isShown(one.ref).catch(() => false);
  one.goneAt = isThere ? undefined : (one.goneAt ?? Date.now());
  one.isOver &&= !isThere;
  if (isThere) one.otherAt = undefined;
  return !isThere;
}

/** A label can hold the button that lets its field show: "Password Show" becomes "Password Hide". */
function mayBecome(before: string, after: string): boolean {
  const wordsOf = (name: string) =>
    name
      .toLowerCase()
      .replace(ASKING, '')
      .match(/[\p{L}\d]+/gu) ?? [];
  const words: readonly string[] = wordsOf(before);
  return !before || !after || wordsOf(after).some((word) => words.includes(word));
}

/** Gets to know what has taken the place of fields in a window, and those of its fields that were only heard of. */
export async function followFields(
  known: readonly Ref[],
  frame: Frame,
  window: DesktopWindow,
): Promise<void> {
  await Promise.allSettled(known.map((ref) => rememberHeard(ref, frame, window)));
  const missed = await matching(hiddenIn(window), async (one) => (await isGone(one)) && !one.isOver);
  if (missed.length === 0) return;
  const askedAt = Date.now();
  const fields = await placedControls(frame.ref, { roles: FIELD_ROLES });
  const isWhole = Date.now() - askedAt < PLACING_MS;
  // What lets a password show may move the page as well.
  const shown = await new Budget(READING_MS).map(fields, async ({ control }) => {
    const isOne = await noteShownField(control, await roleOf(control), frame);
    if (isOne) await rememberHeard(control, frame, window);
    return isOne;
  });
  // A busy program that told of no such field may still have one.
  const longestMs = isWhole || shown.includes(true) ? MISSED_MS : LEFT_MS;
  const address = missed.some(({ look }) => look) ? await addressBehindDialog(window) : undefined;
  const follow = async (one: Hidden) => {
    const isBehindDialog = one.look !== undefined && isSamePage(one, address);
    // It is back a moment after the dialog closes, and a busy browser is seldom looked through.
    if (isBehindDialog || one.isBehindDialog) one.goneAt = Date.now();
    one.isBehindDialog = isBehindDialog;
    if (!isBehindDialog) {
      await noteFieldInPlace(fields, frame, window, one);
      one.isOver = askedAt - one.goneAt! > longestMs;
    }
    one.isLeftBehind = !one.isOver && (await isStillSeen(one, window));
  };
  await Promise.allSettled(missed.map(follow));
}

/** The address of a page that tells of nothing but a modal dialog. What lies behind that can still be seen. */
async function addressBehindDialog(window: DesktopWindow): Promise<string | undefined> {
  const page = await pageIn(window);
  const [dialog] = page ? await visibleControls(page.ref, { roles: rolesOf('Window'), limit: 1 }) : [];
  if (!page || !dialog) return undefined;
  const roles = [...INTERACTIVE_ROLES, ...rolesOf('Text')];
  const countIn = async (part: Ref) => (await visibleControls(part, { roles, cells: false })).length;
  const [all, own] = await Promise.all([countIn(page.ref), countIn(dialog)]);
  return all === own ? withoutSecrets(page.address) : undefined;
}

/** Takes note of where the password in a field can be read, and of what that looks like. */
export async function noteReadable(field: Ref, bounds: PhysicalRect, window: DesktopWindow): Promise<void> {
  const look = await patchOf(bounds);
  const one = hidden.find(({ ref }) => sameRef(ref, field));
  if (!one || !look) return;
  const bars = one.bars.map((bar) => placeNow(one, bar, window));
  Object.assign(one, { bounds, bars, window, look });
}

async function isStillSeen({ look, ...one }: Hidden, window: DesktopWindow): Promise<boolean> {
  const now = look && (await patchOf(placeNow(one, look.area, window)));
  return !!now && keepsLetters(look.pixels, now.pixels);
}

/** Remembers a field as it was when it became known, unless it stands in another window. */
export async function rememberHeard(ref: Ref, frame: Frame, window: DesktopWindow): Promise<void> {
  const sighting = heard.get(ref.join(' '));
  if (!sighting) return;
  const isThere = await isShown(ref).catch(() => false);
  if (isThere && !sameRef(await windowAround(ref), frame.ref)) return;
  // By now, the window may show another page.
  const address = isThere ? await webAddressOf(window).catch(() => undefined) : undefined;
  const own = address ?? (await sighting.address);
  const field = await remember(ref, sighting, frame.placement, window, own);
  if (field && isThere) void noteEntry(field).catch(() => {});
}

/** Gets to know the readable field that has taken the place of one for passwords. */
async function noteFieldInPlace(
  fields: readonly PlacedControl[],
  frame: Frame,
  window: DesktopWindow,
  one: Hidden,
): Promise<void> {
  const at = toProgram(frame.placement, centerOf(one.bounds));
  const ref = smallestOf(fields, at);
  if (ref) {
    const [label, bounds] = await Promise.all([calledOf(ref), extentsOf(ref)]);
    if (await isReplaced(one, ref, label, toScreen(frame.placement, bounds))) {
      notePasswordField(ref);
      one.look = undefined;
    } else if (!mayBecome(one.name, label)) one.otherAt ??= Date.now();
    await rememberHeard(ref, frame, window);
  }
}

/** Once the next page has come without the password, no later address has it. */
export function noteHarmless(window: DesktopWindow, address: string): void {
  const isLeft = (one: Hidden) => one.address && withoutPart(one.address) !== withoutPart(address);
  for (const one of hiddenIn(window)) if (isLeft(one)) one.isEntered = false;
}

/** Whether this hides a password at the moment. Its beginning is enough to tell. */
export async function hidesPassword(ref: Ref, role: number): Promise<boolean> {
  // Firefox can let a field show its letters while it stays one for passwords.
  if (role !== ROLE.passwordText && !masks.has(ref.join(' '))) return false;
  const length = await read<number>(ref, 'Text.CharacterCount').catch(() => 0);
  const end = Math.min(length, SHORTEST_MASK);
  if (end > 0) {
    const beginning = await ask<string>(ref, 'Text.GetText', 'ii', 0, end);
    // Some programs tell nothing of letters that they show.
    return beginning !== '' && MASKED.test(beginning);
  }
  return !showsItsName(role) || MASKED.test(await nameOf(ref));
}
