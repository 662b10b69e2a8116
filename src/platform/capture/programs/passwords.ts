// Finds the fields for passwords in a window. Pictures hide each one that is filled, whether it shows dots or letters, as
// nobody can tell for sure when a page lets a password show: it may change the field, put another one in its place, or load
// anew. So a field is for passwords if its program says so, if it is called so, or if it follows one that has just gone.
import type { PhysicalRect } from '../../types';
import { hasSecrets } from '../addressSecrets';
import { matching } from '../matching';
import { centerOf, difference, holds } from '../rects';
import type { DesktopWindow } from '../screen/windows';
import { within } from '../within';
import { Budget } from './budget';
import { ask, askingOnce, type Ref, read } from './bus';
import { drawnExtentsOf, isShown } from './extents';
import { type Frame, frameOf, windowAround } from './frame';
import { labelOf } from './label';
import { type Placement, toScreen } from './placement';
import { hasState, ROLE, rolesOf, STATE } from './roles';
import {
  attributesOf,
  holderOf,
  isPasswordField,
  nameOf,
  notePasswordField,
  sameRef,
  statesOf,
} from './tree';
import { visibleControls } from './visibleControls';
import { addressIn } from './webAddress';

interface PasswordField {
  ref: Ref;
  name: string;
  /** What its page calls it. */
  id: string;
  /** On the screen. */
  bounds: PhysicalRect;
  /** The web page that it stands in. */
  page: Ref | null;
  goneAt?: number;
}

/** What a window told of its passwords. */
export interface PasswordLook {
  window: DesktopWindow;
  at: number;
  fields: { ref: Ref; bounds: PhysicalRect; isEmpty: boolean }[];
}

const READING_MS = 1000;
/** A look that takes this long may have been cut off. */
const LONG_LOOK_MS = 900;
/** A program tells of the new field a moment after the old one has gone. */
const FOLLOWING_MS = 3000;
const MOST_KEPT = 20;
/** Programs call such a field by one of these too, whatever the person's language. */
const PASSWORD_FIELD_NAME = /(?:password|passwort|passwd|passphrase|pwd|_pass)\W*\d*$/i;
/** Labels ask for anything with these: "Enter your name" follows "Enter your password" in an assistant. */
const ASKING = /\b(?:a|enter|please|the|type|your)\b/g;

let known: readonly PasswordField[] = [];
let latest: PasswordLook | null = null;

/** What the last look has found, in whichever window. */
export const latestPasswords = () => latest;

export const lookForPasswords = (window: DesktopWindow) => askingOnce(() => look(window));

async function look(window: DesktopWindow): Promise<PasswordLook> {
  const at = Date.now();
  const frame = await frameOf(window);
  const found = frame ? await fieldsIn(frame) : [];
  // A busy program may not have told of all in time: then those of the last look count on.
  const isWhole = Date.now() - at < LONG_LOOK_MS;
  const isNew = ({ ref }: { ref: Ref }) => !found.some((one) => sameRef(one.ref, ref));
  const earlier = isWhole || !isSameWindow(latest, window) ? [] : latest.fields.filter(isNew);
  latest = { window, at, fields: [...found, ...earlier] };
  return latest;
}

const isSameWindow = (look: PasswordLook | null, { handle, title }: DesktopWindow): look is PasswordLook =>
  look?.window.handle === handle && look.window.title === title;

async function fieldsIn({ ref: root, placement }: Frame): Promise<PasswordLook['fields']> {
  const [controls, address = ''] = await Promise.all([
    visibleControls(root, { roles: rolesOf('Edit'), cells: false }),
    addressIn(root).catch(() => undefined),
  ]);
  const isSent = hasSecrets(address);
  const fields = await new Budget(READING_MS).map(controls, async (ref) => {
    const field = await passwordField(ref, placement);
    const length = field && (await read<number>(ref, 'Text.CharacterCount').catch(() => null));
    if (field) return { ...field, isEmpty: length === 0 };
    // Some forms send a password with the address of the next page, and the address bar shows it.
    const isShown = isSent && hasSecrets(await ask<string>(ref, 'Text.GetText', 'ii', 0, -1));
    return isShown ? { ref, bounds: await placeOf(ref, placement), isEmpty: false } : null;
  });
  return fields.filter((field) => field !== null);
}

/** Where the window has filled fields for passwords, or had them when it was last looked through. */
export async function filledPasswordsIn(window: DesktopWindow, timeoutMs: number): Promise<PhysicalRect[]> {
  const now = await within(timeoutMs, lookForPasswords(window), null).catch(() => null);
  return filledAt(now ? null : latest, now, window, 0);
}

/**
 * Where a window had filled fields for passwords when somebody acted there. The action may have taken the page away before
 * the look after it, and a page may have come between the look before and the action: so both count.
 */
export function filledAt(
  before: PasswordLook | null,
  after: PasswordLook | null,
  window: DesktopWindow,
  typedAt: number,
): PhysicalRect[] {
  const now = after?.fields ?? [];
  const isEmptyNow = (place: PhysicalRect) =>
    now.some(({ isEmpty, bounds }) => isEmpty && difference(bounds, place) === 0);
  // What was typed since the look before may have gone into an empty field.
  const mayBeFilled = (place: PhysicalRect) => before!.at <= typedAt && !isEmptyNow(place);
  const earlier = isSameWindow(before, window)
    ? before.fields.filter((one) => !one.isEmpty || mayBeFilled(one.bounds))
    : [];
  return [...earlier, ...now.filter(({ isEmpty }) => !isEmpty)].map(({ bounds }) => bounds);
}

/** Whether a text field says that it is for passwords, is called so, or follows one that has just gone. */
export const looksLikePasswordField = async (ref: Ref, placement: Placement) =>
  (await passwordField(ref, placement)) !== null;

async function passwordField(ref: Ref, placement: Placement): Promise<PasswordField | null> {
  const [isTold, name, { id = '' }] = await Promise.all([
    isPasswordField(ref),
    nameOf(ref),
    attributesOf(ref),
  ]);
  // An editor is named after its file, such as "passwd".
  const isCalledSo = async () =>
    (PASSWORD_FIELD_NAME.test(name) || PASSWORD_FIELD_NAME.test(id)) &&
    !hasState(await statesOf(ref), STATE.multiLine);
  const isSure = isTold || (await isCalledSo());
  const gone = isSure ? [] : await fieldsJustGone(ref);
  if (!isSure && gone.length === 0) return null;
  const [label, bounds, page] = await Promise.all([
    name || labelOf(ref, 'Edit'),
    placeOf(ref, placement),
    holderOf(ref, [ROLE.documentWeb]).catch(() => null),
  ]);
  const earlier = known.find((one) => sameRef(one.ref, ref));
  // A page that is just going takes away the label first, and then the place. The next field is compared with what was told
  // before.
  const field = { ref, name: label || earlier?.name || '', id, bounds, page };
  if (!isSure && !gone.some((one) => follows(field, one))) return null;
  if (!page && earlier?.page) throw new Error('The page has just taken the field away');
  // It stays one, whatever it shows later.
  notePasswordField(ref);
  known = [...known.filter((one) => !sameRef(one.ref, ref)), field].slice(-MOST_KEPT);
  return field;
}

const placeOf = async (ref: Ref, placement: Placement) => toScreen(placement, await drawnExtentsOf(ref));

/** Those of the same program. */
const fieldsJustGone = ([program]: Ref) =>
  matching(known, async (one) => {
    if (one.ref[0] !== program) return false;
    // One that comes back is noted anew.
    if (!one.goneAt && (await isThere(one.ref).catch(() => false))) return false;
    one.goneAt ??= Date.now();
    return Date.now() - one.goneAt <= FOLLOWING_MS;
  });

/** Browsers keep the pages of the way back, whose parts still say that they are showing. */
const isThere = async (ref: Ref) => (await isShown(ref)) && (await windowAround(ref)) !== null;

/** Whether a field shows what another one hid: on the next page, something else may stand in the same place. */
function follows(field: PasswordField, gone: PasswordField): boolean {
  const [words, before] = [wordsIn(field.name), wordsIn(gone.name)];
  const isSame = words.join() === before.join();
  if (isSame && words.length > 0) return true;
  // A label can hold the button that lets its field show: "Password Show" becomes "Password Hide".
  const isAlike = isSame || words.some((word) => before.includes(word));
  const isSamePage = field.page !== null && sameRef(gone.page, field.page);
  const isInPlace = isSamePage && holds(gone.bounds, centerOf(field.bounds));
  return isAlike && (isInPlace || (field.id !== '' && field.id === gone.id));
}

const wordsIn = (name: string): readonly string[] =>
  name
    .toLowerCase()
    .replace(ASKING, '')
    .match(/[\p{L}\d]+/gu) ?? [];
