// To show a password, many pages put another field in the place of the one that hid it, and so does Firefox.
import type { PhysicalRect } from '../../types';
import { centerOf, holds } from '../rects';
import type { NativeElement } from '../types';
import { processOf, type Ref } from './bus';
import { extentsOf, isShown } from './extents';
import { wordsOf } from './names';
import { ownName } from './ownName';
import { type Placement, toScreen } from './placement';
import { hasState, ROLE, STATE } from './roles';
import { ancestorsOf, isBrowser, notePasswordField, sameRef, statesOf } from './tree';
import { visibleControls } from './visibleControls';
import { isSamePage, pageAround } from './webPage';

const MOST_KEPT = 20;
/** Its nodes, which a browser searches within 30 ms. */
const USUAL_PAGE = 2000;
/** A browser tells of the new field a moment after the old one has gone. */
const MISSED_MS = 3000;
/** By then, the new field has long been found by whoever looked for it. */
const LEFT_MS = 30_000;
const MOST_ABOVE = 4;
const HIGHEST_GROUP = 250;
const SEARCH_MS = 200;
/** Labels ask for anything with these: "Enter your name" follows "Enter your password" in an assistant. */
const ASKING = ['a', 'enter', 'please', 'the', 'type', 'your'];
/** Programs call such a field by one of these too, whatever the person's language. */
const PASSWORD = /(?:password|passwort|passwd|passphrase|pwd|_pass)\W*\d*$/i;

interface Hidden {
  ref: Ref;
  /** Without a label where it was only seen: finding a caption takes many questions. */
  element: Pick<NativeElement, 'name' | 'bounds'> & { label?: string };
  /** Null where that is not known. */
  page: ReturnType<typeof pageAround>;
  /** When it was first found to be gone. */
  goneAt?: number;
}

let known: Hidden[] = [];

const isInPlace = (one: Hidden['element'], other: NativeElement) => holds(one.bounds, centerOf(other.bounds));

const isAlike = (one: Hidden['element'], other: NativeElement) =>
  one.label === other.label && (one.label !== '' || isInPlace(one, other));

const pageOf = async (field: Ref) => ((await isBrowser(field)) ? pageAround(field).catch(() => null) : null);

export async function rememberPassword(ref: Ref, element: NativeElement): Promise<void> {
  notePasswordField(ref);
  const isKnown = known.some((one) => sameRef(one.ref, ref) || isInPlace(one.element, element));
  // One that has gone meanwhile tells less than what is known of it.
  if (element.bounds.width === 0 || (!element.label && isKnown && (await isGone(ref)))) return;
  const others = known.filter((one) => one.ref[1] !== ref[1] && !isAlike(one.element, element));
  known = [...others, { ref, element, page: pageOf(ref) }].slice(-MOST_KEPT);
}

/** Takes note of a field at once, for a click may let it show at any moment. */
export async function seePassword(ref: Ref, placement: Placement): Promise<void> {
  const before = known.find((one) => sameRef(one.ref, ref));
  if (before) {
    before.goneAt = undefined;
    return;
  }
  notePasswordField(ref);
  const [name, bounds] = await Promise.all([ownName(ref), extentsOf(ref)]);
  const element = { name, bounds: toScreen(placement, bounds) };
  known = [...known, { ref, element, page: pageOf(ref) }].slice(-MOST_KEPT);
}

export const passwordsIn = (page: Ref) =>
  visibleControls(page, { roles: [ROLE.passwordText], limit: MOST_KEPT, atOnce: USUAL_PAGE });

/** Most buttons and boxes that show a password stand beside its field or below it. */
export async function passwordBeside(control: Ref): Promise<Ref | undefined> {
  for await (const above of ancestorsOf(control, MOST_ABOVE)) {
    if ((await extentsOf(above)).height > HIGHEST_GROUP) return undefined;
    const [field] = await visibleControls(above, {
      roles: [ROLE.passwordText],
      limit: 1,
      timeoutMs: SEARCH_MS,
    });
    if (!field) continue;
    const isDescribed = known.some(({ ref, element }) => element.label !== undefined && sameRef(ref, field));
    return isDescribed ? undefined : field;
  }
  return undefined;
}

const isOld = ({ goneAt }: Hidden, ms = MISSED_MS) => goneAt !== undefined && Date.now() - goneAt > ms;

const isGone = (ref: Ref) =>
  isShown(ref).then(
    (isThere) => !isThere,
    () => true,
  );

/** The password fields that a process has just taken off the screen, as far as somebody has looked. */
export async function missedPasswords(pid: number): Promise<PhysicalRect[]> {
  const missed = known.map(async (field) => {
    if (isOld(field) || (await processOf(field.ref[0])) !== pid || !(await isGone(field.ref))) return [];
    field.goneAt ??= Date.now();
    return [field.element.bounds];
  });
  return (await Promise.all(missed)).flat();
}

function sharesWord(one: string, other: string): boolean {
  const words = wordsOf(one).filter((word) => !ASKING.includes(word));
  return wordsOf(other).some((word) => words.includes(word));
}

/** Whether a field in its place may be the same one, whose label can change from "Password Show" to "Password Hide". */
function mayBecome(before: Hidden, { name, label }: NativeElement): boolean {
  const { element } = before;
  if (isOld(before, LEFT_MS)) return false;
  if (element.label !== undefined) return element.label === label || sharesWord(element.label, label);
  const isNamed = element.name !== '' && name !== '';
  return !isOld(before) && (!isNamed || element.name === name || sharesWord(element.name, name));
}

/** A page takes its fields along when it goes. */
async function maySharePage(before: Hidden, field: Ref): Promise<boolean> {
  const [page, latest] = await Promise.all([before.page, pageOf(field)]);
  return !page || !latest || isSamePage(page, latest);
}

/** Whether this field shows a password: it says so, or has taken the place of one that hid its text. */
export async function revealsPassword(field: Ref, element: NativeElement): Promise<boolean> {
  if (element.controlType !== 'Edit') return false;
  const isCalled = [element.label, element.automationId].some((name) => PASSWORD.test(name));
  // An editor is named after its file, such as "passwd".
  if (isCalled && !hasState(await statesOf(field), STATE.multiLine)) return true;
  const others = known.filter(({ ref }) => ref[0] === field[0] && !sameRef(ref, field));
  const isRevealed = others.map(async (other) => {
    const isNamesake = element.label !== '' && other.element.label === element.label;
    const isInstead = isInPlace(other.element, element) && mayBecome(other, element);
    return (isNamesake || isInstead) && (await isGone(other.ref)) && (await maySharePage(other, field));
  });
  return (await Promise.all(isRevealed)).includes(true);
}
