// Knows the fields for passwords, also once somebody lets them show. To do so, many pages put another field in their place.
import { covers } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import { withoutSecrets } from '../addressSecrets';
import { matching } from '../matching';
import { centerOf, holds } from '../rects';
import { showsDots } from '../screen/dots';
import { patchOf } from '../screen/patch';
import type { DesktopWindow } from '../screen/windows';
import type { NativeElement } from '../types';
import { within } from '../within';
import { Budget } from './budget';
import { ask, askingOnce, listen, processOf, type Ref, read } from './bus';
import { busMap } from './busMaps';
import { extentsOf, isShown } from './extents';
import { type Frame, frameOf } from './frame';
import { labelOf } from './label';
import { type Placement, toProgram, toScreen } from './placement';
import { smallestAt } from './pointing';
import { FIELD_ROLES, hasState, ROLE, rolesOf, STATE, showsItsName } from './roles';
import { addressOf, noteEntered, noteTyped } from './sentPasswords';
import { textIn, textRolesIn } from './shownWords';
import { toolkitOf } from './toolkit';
import {
  ancestorsOf,
  applicationOf,
  childrenOf,
  holderOf,
  knownPasswordFields,
  nameOf,
  notePasswordField,
  parentOf,
  roleOf,
  sameRef,
  statesOf,
  watchPasswordFields,
} from './tree';
import { visibleControls } from './visibleControls';
import { addressPlacesIn, pageIn, sentPasswordsIn, webAddressOf } from './webAddress';

/** What is known of a field that hid its text. */
interface Hidden {
  ref: Ref;
  name: string;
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
}

/** What a field tells when it is first known to be one for passwords. It may be gone when its window is asked next. */
interface Sighting {
  about: Promise<[name: string, told: PhysicalRect]>;
  page: Promise<Ref | null>;
  address: Promise<string | undefined>;
}

const MOST_KEPT = 20;
/** A program tells of the new field a moment after the old one has gone. */
const MISSED_MS = 3000;
/** By then, a new field whose name is like the old one's has long been found. */
const LEFT_MS = 30_000;
/** A program that does not answer for its passwords may still tell its address. */
const ADDRESS_MS = 200;
/** Programs call such a field by one of these too, whatever the person's language. */
const PASSWORD = /(?:password|passwort|passwd|passphrase|pwd|_pass)\W*\d*$/i;
/** Labels ask for anything with these: "Enter your name" follows "Enter your password" in an assistant. */
const ASKING = /\b(?:a|enter|please|the|type|your)\b/gi;
/** What programs write in place of a password's letters; the circle is for ratings, which begin like that. */
const MASKED = /^[●○•∙⬤*∗]*$/u;
/** Fewer such signs part texts, or say that somebody is typing. */
const SHORTEST_MASK = 4;
const READING_MS = 1000;
/** A busy browser may show a password for so long before it tells so. */
const SETTLING_MS = 2000;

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
  await budget.map(known, ({ ref, role }) => noteMask(ref, role));
}

const isMask = (text: string) => text.length >= SHORTEST_MASK && MASKED.test(text);

/** Hears of the letters and masks that come up between two looks. Answers the function that stops listening. */
export const listenForMasks = () =>
  listen(['object:text-changed'], ({ name, source, content }) => {
    if (name !== 'TextChanged') return;
    noteTyped(source).catch(() => {});
    for (const one of hidden) one.isEntered ||= sameRef(one.ref, source);
    if (typeof content !== 'string' || !isMask(content)) return;
    roleOf(source)
      .then((role) => noteMask(source, role))
      .catch(() => {});
  });

/** Gets to know a text that hides a password. What people can write into shows what they wrote. */
async function noteMask(ref: Ref, role: number): Promise<void> {
  // What it shows by now may be the password.
  if (role === ROLE.passwordText || masks.has(ref.join(' '))) return;
  const text = (showsItsName(role) && (await nameOf(ref))) || (await textIn(ref));
  if (!isMask(text) || hasState(await statesOf(ref), STATE.editable)) return;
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
  const about = Promise.all([calledOf(ref), extentsOf(ref)]);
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
  const [name, told] = known[1].width > 0 ? known : await sight(ref).about;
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
    name: name || (others.findLast(isBefore)?.name ?? ''),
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

/** GTK's fields have no names of their own. */
const calledOf = async (ref: Ref) => (await nameOf(ref)) || labelOf(ref, 'Edit');

const pageAround = (ref: Ref) => holderOf(ref, [ROLE.documentWeb]);

async function plainAddressOf(page: Ref): Promise<string | undefined> {
  const address = await addressOf(page);
  return address && withoutSecrets(address);
}

/** Whether this shows a password: it is called so, or has taken the place of what hid one. */
export async function revealsPassword(
  ref: Ref,
  { label, automationId, controlType, bounds }: Omit<NativeElement, 'isPassword'>,
): Promise<boolean> {
  if (controlType === 'Text') return masks.has((await parentOf(ref)).join(' '));
  if (controlType !== 'Edit') return false;
  const name = label || (await nameOf(ref));
  const isCalled = [name, automationId].some((one) => PASSWORD.test(one));
  // An editor is named after its file, such as "passwd".
  const isOne =
    (isCalled && !hasState(await statesOf(ref), STATE.multiLine)) ||
    (await matching(hidden, (one) => isReplaced(one, ref, name, bounds))).length > 0;
  if (isOne) notePasswordField(ref);
  return isOne;
}

async function isReplaced(one: Hidden, ref: Ref, label: string, bounds: PhysicalRect): Promise<boolean> {
  if (one.ref[0] !== ref[0] || sameRef(one.ref, ref) || !(await isGone(one))) return false;
  const isSame = one.name !== '' && one.name === label;
  const isRecent = Date.now() - one.goneAt! <= (one.name && label ? LEFT_MS : MISSED_MS);
  const isInPlace = holds(one.bounds, centerOf(bounds)) && isRecent;
  if (!isSame && !(isInPlace && mayBecome(one.name, label))) return false;
  // One that has gone itself by now has told no label.
  if (!(await isShown(ref).catch(() => false))) return false;
  const [page, before] = await Promise.all([pageAround(ref), one.page]);
  return !page || !before || sameRef(page, before) || isSamePage(one, await plainAddressOf(page));
}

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

/** Where passwords can be read in the window, or where they last may have been when it does not answer in time. */
export async function passwordPlacesIn(window: DesktopWindow, timeoutMs: number): Promise<PhysicalRect[]> {
  const told = await within(timeoutMs, shownPasswordsIn(window), null).catch(() => null);
  if (told) return told;
  const { fields, bars } = await lastPlacesIn(window);
  return [...fields, ...bars];
}

/**
 * Where this window had fields for passwords at its present address, as a click may have let them show meanwhile, and
 * the bars in which an address may show one. Leaves out what another field had taken the place of by some time.
 */
async function lastPlacesIn(
  window: DesktopWindow,
  at = 0,
): Promise<Record<'fields' | 'bars', PhysicalRect[]>> {
  const isLeft = ({ isOver, otherAt = Infinity }: Hidden) => isOver || otherAt < at;
  const known = hidden.filter((one) => one.window.handle === window.handle && !isLeft(one));
  const own = await matching(known, async (one) => !(await isEmpty(one)));
  const asked = own.length > 0 ? pageIn(window) : Promise.resolve(null);
  const told = (await within(ADDRESS_MS, asked, null).catch(() => null))?.address;
  const address = told && withoutSecrets(told);
  const isHarmless = told !== undefined && address === told;
  const isSame = (one: Hidden) =>
    address && one.address ? one.address === address : one.window.title === window.title;
  const fields = own.filter(isSame).map((one) => placeNow(one, one.bounds, window));
  return { fields, bars: isHarmless ? [] : lastBarsIn(window) };
}

/** Whether it is there and holds nothing that could show. */
async function isEmpty({ ref }: Hidden): Promise<boolean> {
  const length = isShown(ref).then((isThere) => (isThere ? read<number>(ref, 'Text.CharacterCount') : null));
  return (await within(ADDRESS_MS, length, null).catch(() => null)) === 0;
}

/** Where this window last showed the address of a page with a password. */
const lastBarsIn = (window: DesktopWindow) =>
  hidden
    .filter((one) => one.window.handle === window.handle && one.isEntered)
    .flatMap((one) => one.bars.map((bar) => placeNow(one, bar, window)));

const placeNow = (
  { window: { bounds: before } }: Hidden,
  place: PhysicalRect,
  { bounds }: DesktopWindow,
) => ({
  ...place,
  x: place.x + bounds.x - before.x,
  y: place.y + bounds.y - before.y,
});

/** What each window has answered last. */
type ToldPasswords = ReadonlyMap<number, { places: PhysicalRect[]; title: string; askedAt: number }>;
let told: ToldPasswords = new Map();

/** Where passwords could be read at this moment, as far as the windows have told by now. */
export const toldPasswords = () => told;

/** What is known when an action happens. */
export interface ToldBefore {
  at: number;
  told: ToldPasswords;
  /** The last press before it that may have let a password show. */
  pressedAt: Promise<number>;
}

/**
 * Where passwords could be read when an action happened. `answer` is what the window tells since, if it does, and
 * `isFilled` whether the action's picture shows anything in a field.
 */
export async function passwordPlacesBefore(
  { at, told, pressedAt }: ToldBefore,
  window: DesktopWindow,
  answer: Promise<PhysicalRect[] | undefined>,
  isFilled: (field: PhysicalRect) => Promise<boolean>,
): Promise<PhysicalRect[]> {
  const { places = [], title, askedAt = 0 } = told.get(window.handle) ?? {};
  const [now, last, pressed] = await Promise.all([answer, lastPlacesIn(window, at), pressedAt]);
  // An earlier answer holds while the page is the same.
  const isAnswered = now !== undefined || (title === window.title && askedAt >= pressed);
  // What the action did to the window may have come before the present answer.
  const isSettled = isAnswered && askedAt >= pressed + SETTLING_MS;
  const fields = isSettled ? [] : await matching(last.fields, isFilled);
  return [...places, ...(now ?? []), ...fields, ...(isAnswered ? [] : last.bars)];
}

/** Where a password can be read in the window. Rejects when it does not answer. */
export async function shownPasswordsIn(window: DesktopWindow): Promise<PhysicalRect[]> {
  const askedAt = Date.now();
  const places = await findShownIn(window);
  told = new Map(told).set(window.handle, { places, title: window.title, askedAt });
  return places;
}

async function findShownIn(window: DesktopWindow): Promise<PhysicalRect[]> {
  const [fields, page] = await Promise.all([revealedIn(window), pageIn(window)]);
  if (!page) return [...fields, ...lastBarsIn(window)];
  const sent = await sentPasswordsIn(page);
  if (sent.length === 0) noteHarmless(window, page.address);
  return [...fields, ...sent];
}

const withoutPart = (address: string) => address.split('#')[0];

/** Once the next page has come without the password, no later address has it. */
function noteHarmless({ handle }: DesktopWindow, address: string): void {
  const isLeft = (one: Hidden) => one.address && withoutPart(one.address) !== withoutPart(address);
  for (const one of hidden) if (one.window.handle === handle && isLeft(one)) one.isEntered = false;
}

/** Where the person has let a field show its password. */
async function revealedIn(window: DesktopWindow): Promise<PhysicalRect[]> {
  const isOwn = async ([program]: Ref) => (await processOf(program).catch(() => 0)) === window.pid;
  const known = await matching(knownPasswordFields(), isOwn);
  if (known.length === 0) return [];
  const frame = await frameOf(window);
  if (!frame) throw new Error('The window does not tell what it shows');
  await Promise.allSettled(known.map((ref) => rememberHeard(ref, frame, window)));
  const missed = await matching(
    hidden,
    async (one) => one.window.handle === window.handle && (await isGone(one)) && !one.isOver,
  );
  await Promise.allSettled(missed.map((one) => noteFieldInPlace(frame, window, one)));
  const fields = await matching(knownPasswordFields(), isOwn);
  const places = fields.map((ref) => shownPlace(ref, frame, window).catch(() => null));
  return (await Promise.all(places)).filter((place) => place !== null);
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
async function noteFieldInPlace(frame: Frame, window: DesktopWindow, one: Hidden): Promise<void> {
  const isLate = Date.now() - one.goneAt! > MISSED_MS;
  const at = toProgram(frame.placement, centerOf(one.bounds));
  const ref = await smallestAt(frame.ref, at, { roles: FIELD_ROLES });
  if (ref) {
    const [label, bounds] = await Promise.all([calledOf(ref), extentsOf(ref)]);
    if (await isReplaced(one, ref, label, toScreen(frame.placement, bounds))) notePasswordField(ref);
    else if (!mayBecome(one.name, label)) one.otherAt ??= Date.now();
    await rememberHeard(ref, frame, window);
  }
  one.isOver = isLate;
}

/** Null for a field that hides its text, or that cannot be seen. */
async function shownPlace(ref: Ref, frame: Frame, window: DesktopWindow): Promise<PhysicalRect | null> {
  const [role, { mayMask }, isThere] = await Promise.all([roleOf(ref), toolkitOf(ref), isShown(ref)]);
  // Firefox can let a field show its letters while it stays one for passwords.
  const mayHide = role === ROLE.passwordText || masks.has(ref.join(' '));
  if (!isThere || (mayHide && (await isMasked(ref, role)))) return null;
  const own = await windowAround(ref);
  const bounds = toScreen(frame.placement, await extentsOf(ref));
  const isBeneath = own && !sameRef(own, frame.ref) && covers(window.bounds, bounds);
  if (!own || isBeneath || bounds.width <= 0) return null;
  return mayMask && !(await showsItsLetters(ref, bounds)) ? null : bounds;
}

/** Whether what hides a password still does. Its beginning is enough to tell. */
async function isMasked(ref: Ref, role: number): Promise<boolean> {
  const length = await read<number>(ref, 'Text.CharacterCount').catch(() => 0);
  const end = Math.min(length, SHORTEST_MASK);
  if (end > 0) return MASKED.test(await ask<string>(ref, 'Text.GetText', 'ii', 0, end));
  return !showsItsName(role) || MASKED.test(await nameOf(ref));
}

/** Null for a field of a page that is not on the screen: browsers keep those of the way back, and of other tabs. */
async function windowAround(ref: Ref): Promise<Ref | null> {
  let below = ref;
  for await (const above of ancestorsOf(ref)) {
    if (above[1] === applicationOf(ref)[1]) return below;
    const isPage = (await roleOf(below)) === ROLE.documentWeb;
    const isIn = async () => (await childrenOf(above)).some((child) => sameRef(child, below));
    if (isPage && !(await isIn())) return null;
    below = above;
  }
  return null;
}

/** Such a program never says whether a field hides its letters, so the screen decides. */
async function showsItsLetters(ref: Ref, bounds: PhysicalRect): Promise<boolean> {
  const length = await read<number>(ref, 'Text.CharacterCount');
  const patch = length > 0 ? await patchOf(bounds) : null;
  // Equal letters, because those of the password are not to be read: then only round dots count.
  return patch !== null && !showsDots(patch.pixels, 'x'.repeat(length));
}
