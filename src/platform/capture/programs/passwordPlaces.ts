// Tells where passwords can be read on the screen, so that pictures do not show them.
import { covers } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import { withoutSecrets } from '../addressSecrets';
import { matching } from '../matching';
import { showsDots } from '../screen/dots';
import { patchOf } from '../screen/patch';
import type { DesktopWindow } from '../screen/windows';
import { within } from '../within';
import { processOf, type Ref, read } from './bus';
import { extentsOf, isShown } from './extents';
import { type Frame, frameOf, windowAround } from './frame';
import {
  followFields,
  type Hidden,
  hiddenIn,
  hidesPassword,
  noteHarmless,
  noteReadable,
  placeNow,
} from './passwords';
import { toScreen } from './placement';
import { toolkitOf } from './toolkit';
import { knownPasswordFields, roleOf, sameRef } from './tree';
import { pageIn, sentPasswordsIn } from './webAddress';

/** A program that does not answer for its passwords may still tell its address. */
const ADDRESS_MS = 200;
/** A busy browser may show a password for so long before it tells so. */
const SETTLING_MS = 2000;

/** Where passwords can be read in the window, or where they last may have been when it does not answer in time. */
export async function passwordPlacesIn(window: DesktopWindow, timeoutMs: number): Promise<PhysicalRect[]> {
  const told = await within(timeoutMs, shownPasswordsIn(window), null).catch(() => null);
  if (told) return told;
  const { fields, bars } = await lastPlacesIn(window);
  return [...fields.map(({ place }) => place), ...bars];
}

/**
 * Where this window had fields for passwords at its present address, as a click may have let them show meanwhile, and
 * the bars in which an address may show one. Leaves out what another field had taken the place of by some time.
 */
async function lastPlacesIn(
  window: DesktopWindow,
  at = 0,
): Promise<{ fields: { place: PhysicalRect; isEntered: boolean }[]; bars: PhysicalRect[] }> {
  const isLeft = ({ isOver, otherAt = Infinity }: Hidden) => isOver || otherAt < at;
  const known = hiddenIn(window).filter((one) => !isLeft(one));
  const own = await matching(known, async (one) => !(await isEmpty(one)));
  const asked = own.length > 0 ? pageIn(window) : Promise.resolve(null);
  const told = (await within(ADDRESS_MS, asked, null).catch(() => null))?.address;
  const address = told && withoutSecrets(told);
  const isHarmless = told !== undefined && address === told;
  const isSame = (one: Hidden) =>
    address && one.address ? one.address === address : one.window.title === window.title;
  const fields = own.filter(isSame).map((one) => ({
    place: placeNow(one, one.bounds, window),
    isEntered: one.isEntered,
  }));
  return { fields, bars: isHarmless ? [] : lastBarsIn(window) };
}

/** Whether it is there and holds nothing that could show. */
async function isEmpty({ ref }: Hidden): Promise<boolean> {
  const length = isShown(ref).then((isThere) => (isThere ? read<number>(ref, 'Text.CharacterCount') : null));
  return (await within(ADDRESS_MS, length, null).catch(() => null)) === 0;
}

/** Where this window last showed the address of a page with a password. */
const lastBarsIn = (window: DesktopWindow) =>
  hiddenIn(window)
    .filter((one) => one.isEntered)
    .flatMap((one) => one.bars.map((bar) => placeNow(one, bar, window)));

/** What each window has answered last. */
type ToldPasswords = ReadonlyMap<number, { places: PhysicalRect[]; window: DesktopWindow; askedAt: number }>;
let told: ToldPasswords = new Map();
const NOTHING_TOLD = { places: [], window: null, askedAt: 0 };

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
  const known = told.get(window.handle);
  const { places, window: earlier, askedAt } = known?.window.pid === window.pid ? known : NOTHING_TOLD;
  const [now, last, pressed] = await Promise.all([answer, lastPlacesIn(window, at), pressedAt]);
  // An earlier answer holds while the page is the same.
  const isAnswered = now !== undefined || (earlier?.title === window.title && askedAt >= pressed);
  // What the action did to the window may have come before the present answer.
  const isSettled = isAnswered && askedAt >= pressed + SETTLING_MS;
  // A field that nobody wrote in has nothing to show: by now, something else may stand there.
  const entered = last.fields.filter(({ isEntered }) => isEntered || !isAnswered).map(({ place }) => place);
  const fields = isSettled ? [] : await matching(entered, isFilled);
  return [...places, ...(now ?? []), ...fields, ...(isAnswered ? [] : last.bars)];
}

/** Where a password can be read in the window. Rejects when it does not answer. */
export async function shownPasswordsIn(window: DesktopWindow): Promise<PhysicalRect[]> {
  const askedAt = Date.now();
  const places = await findShownIn(window);
  told = new Map(told).set(window.handle, { places, window, askedAt });
  return places;
}

async function findShownIn(window: DesktopWindow): Promise<PhysicalRect[]> {
  const [fields, page] = await Promise.all([revealedIn(window), pageIn(window)]);
  if (!page) return [...fields, ...lastBarsIn(window)];
  const sent = await sentPasswordsIn(page);
  if (sent.length === 0) noteHarmless(window, page.address);
  return [...fields, ...sent];
}

/** Where the person has let a field show its password. */
async function revealedIn(window: DesktopWindow): Promise<PhysicalRect[]> {
  const isOwn = async ([program]: Ref) => (await processOf(program).catch(() => 0)) === window.pid;
  const known = await matching(knownPasswordFields(), isOwn);
  if (known.length === 0) return [];
  const frame = await frameOf(window);
  if (!frame) throw new Error('The window does not tell what it shows');
  await followFields(known, frame, window);
  const fields = await matching(knownPasswordFields(), isOwn);
  const places = fields.map(async (ref) => {
    const place = await shownPlace(ref, frame, window).catch(() => null);
    if (place) await noteReadable(ref, place, window).catch(() => {});
    return place;
  });
  const behind = hiddenIn(window).filter((one) => one.goneAt && one.isLeftBehind);
  return [
    ...(await Promise.all(places)).filter((place) => place !== null),
    ...behind.map((one) => placeNow(one, one.bounds, window)),
  ];
}

/** Null for a field that hides its text, or that cannot be seen. */
async function shownPlace(ref: Ref, frame: Frame, window: DesktopWindow): Promise<PhysicalRect | null> {
  const [role, { mayMask }, isThere] = await Promise.all([roleOf(ref), toolkitOf(ref), isShown(ref)]);
  if (!isThere || (await hidesPassword(ref, role))) return null;
  const own = await windowAround(ref);
  const bounds = toScreen(frame.placement, await extentsOf(ref));
  const isBeneath = own && !sameRef(own, frame.ref) && covers(window.bounds, bounds);
  if (!own || isBeneath || bounds.width <= 0) return null;
  return mayMask && !(await showsItsLetters(ref, bounds)) ? null : bounds;
}

/** Such a program never says whether a field hides its letters, so the screen decides. */
async function showsItsLetters(ref: Ref, bounds: PhysicalRect): Promise<boolean> {
  const length = await read<number>(ref, 'Text.CharacterCount');
  const patch = length > 0 ? await patchOf(bounds) : null;
  // Equal letters, because those of the password are not to be read: then only round dots count.
  return patch !== null && !showsDots(patch.pixels, 'x'.repeat(length));
}
