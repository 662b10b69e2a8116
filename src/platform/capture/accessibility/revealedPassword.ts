// To show a password, many pages put another field in the place of the one that hid it, and so does Firefox.
import { centerOf, holds } from '../rects';
import type { NativeElement } from '../types';
import { processOf, type Ref } from './bus';
import { extentsOf, isShown } from './extents';
import { wordsOf } from './names';
import { ROLE } from './roles';
import { isNothing, notePasswordField, parentOf, sameRef } from './tree';
import { visibleControls } from './visibleControls';

const MOST_KEPT = 10;
/** A browser tells of the new field a moment after the old one has gone. */
const MISSED_MS = 3000;
const MOST_ABOVE = 4;
const HIGHEST_GROUP = 250;
const SEARCH_MS = 200;
/** Labels ask for anything with these: "Enter your name" follows "Enter your password" in an assistant. */
const ASKING = ['a', 'enter', 'please', 'the', 'type', 'your'];

interface Hidden {
  ref: Ref;
  element: NativeElement;
  /** When it was first found to be gone. */
  goneAt?: number;
}

let known: Hidden[] = [];

const isInPlace = (one: NativeElement, other: NativeElement) => holds(one.bounds, centerOf(other.bounds));

const isAlike = (one: NativeElement, other: NativeElement) =>
  one.label === other.label && (one.label !== '' || isInPlace(one, other));

export async function rememberPassword(ref: Ref, element: NativeElement): Promise<void> {
  notePasswordField(ref);
  const isKnown = known.some((one) => sameRef(one.ref, ref) || isInPlace(one.element, element));
  // One that has gone meanwhile tells less than what is known of it.
  if (element.bounds.width === 0 || (!element.label && isKnown && (await isGone({ ref, element })))) return;
  const others = known.filter((one) => one.ref[1] !== ref[1] && !isAlike(one.element, element));
  known = [...others, { ref, element }].slice(-MOST_KEPT);
}

/** Most buttons and boxes that show a password stand beside its field or below it. */
export async function passwordBeside(control: Ref): Promise<Ref | undefined> {
  let above = control;
  for (let step = 0; step < MOST_ABOVE; step++) {
    above = await parentOf(above);
    if (isNothing(above) || (await extentsOf(above)).height > HIGHEST_GROUP) return undefined;
    const [field] = await visibleControls(above, {
      roles: [ROLE.passwordText],
      limit: 1,
      timeoutMs: SEARCH_MS,
    });
    if (field) return known.some(({ ref }) => sameRef(ref, field)) ? undefined : field;
  }
  return undefined;
}

const isGone = ({ ref }: Hidden) =>
  isShown(ref).then(
    (isThere) => !isThere,
    () => true,
  );

/** The password fields that a process has just taken off the screen, as far as somebody has looked. */
export async function missedPasswords(pid: number): Promise<NativeElement[]> {
  const missed = known.map(async (field) => {
    const isOld = field.goneAt !== undefined && Date.now() - field.goneAt > MISSED_MS;
    if (isOld || (await processOf(field.ref[0])) !== pid || !(await isGone(field))) return [];
    field.goneAt ??= Date.now();
    return [field.element];
  });
  return (await Promise.all(missed)).flat();
}

/** Whether the label has changed with the field, as from "Password Show" to "Password Hide". */
function isRelabelled(one: NativeElement, other: NativeElement): boolean {
  const words = wordsOf(one.label).filter((word) => !ASKING.includes(word));
  return isInPlace(one, other) && wordsOf(other.label).some((word) => words.includes(word));
}

/** Whether this field has taken the place of one for passwords. */
export async function revealsPassword(field: Ref, element: NativeElement): Promise<boolean> {
  if (element.controlType !== 'Edit') return false;
  const others = known.filter(({ ref }) => ref[0] === field[0] && !sameRef(ref, field));
  const isRevealed = others.map(async (other) => {
    const mayBe = isAlike(other.element, element) || isRelabelled(other.element, element);
    return mayBe && isGone(other);
  });
  return (await Promise.all(isRevealed)).includes(true);
}
