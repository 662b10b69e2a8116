// Tells what keys do to the text of a field and to the keyboard's place in it.
import { UiohookKey, type UiohookKeyboardEvent } from 'uiohook-napi';
import type { Field } from '../accessibility/field';

const K = UiohookKey;
const TYPING_KEYS = new Set<number>([
  ...Array.from({ length: 26 }, (_, letter) => K[String.fromCharCode(65 + letter) as 'A']),
  ...Array.from({ length: 10 }, (_, digit) => K[digit as 0]),
  ...Array.from({ length: 10 }, (_, digit) => K[`Numpad${digit as 0}`]),
  ...[K.Space, K.Backspace, K.Delete, K.Semicolon, K.Equal, K.Comma, K.Minus, K.Period, K.Slash],
  ...[K.Backquote, K.BracketLeft, K.Backslash, K.BracketRight, K.Quote],
  ...[K.NumpadAdd, K.NumpadSubtract, K.NumpadMultiply, K.NumpadDivide, K.NumpadDecimal],
]);

const MOVING_KEYS = new Set<number>([K.ArrowLeft, K.ArrowRight, K.Home, K.End]);

/** Keys that leave the keyboard in its field, also while Ctrl is held. */
const STAYING_KEYS = new Set<number>([
  ...[K.Shift, K.ShiftRight, K.Ctrl, K.CtrlRight, K.Alt, K.AltRight, K.Meta, K.MetaRight, K.CapsLock],
  ...[K.NumLock, K.Backspace, K.Delete, ...MOVING_KEYS],
]);
const CHANGING_KEYS = new Set<number>([K.A, K.X, K.Y, K.Z]);
const EDITING_KEYS = new Set<number>([K.C, ...CHANGING_KEYS]);
/** These stay only in fields of several lines. */
const LINE_KEYS = new Set<number>([K.ArrowUp, K.ArrowDown, K.PageUp, K.PageDown]);

const ERASERS = new Set<number>([K.Backspace, K.Delete]);

/** With Ctrl, these take back the line or its last word in a terminal. */
const WIPING_KEYS = new Map<number, 'line' | 'word'>([
  [K.C, 'line'],
  [K.U, 'line'],
  [K.W, 'word'],
]);

const END_KEYS = new Map<number, 'enter' | 'tab'>([
  [K.Enter, 'enter'],
  [K.NumpadEnter, 'enter'],
  [K.Tab, 'tab'],
]);

export const endKeyOf = ({ keycode }: UiohookKeyboardEvent) => END_KEYS.get(keycode);

export const writes = ({ keycode, ctrlKey, altKey, metaKey }: UiohookKeyboardEvent) =>
  TYPING_KEYS.has(keycode) && !ctrlKey && !altKey && !metaKey;

export const isPaste = ({ keycode, ctrlKey, shiftKey }: UiohookKeyboardEvent) =>
  (ctrlKey && keycode === K.V) || (shiftKey && keycode === K.Insert);

export const erases = ({ keycode }: UiohookKeyboardEvent) => ERASERS.has(keycode);

export const changesLine = ({ keycode }: UiohookKeyboardEvent) => LINE_KEYS.has(keycode);

/** Whether it selects, brings back or deletes more than a letter, so that the keys no longer tell how many were typed. */
export const spoilsCount = ({ keycode, ctrlKey, shiftKey }: UiohookKeyboardEvent) =>
  (ctrlKey && (ERASERS.has(keycode) || CHANGING_KEYS.has(keycode))) ||
  (shiftKey && (LINE_KEYS.has(keycode) || MOVING_KEYS.has(keycode)));

export const isRightAlt = ({ keycode }: UiohookKeyboardEvent) => keycode === K.AltRight;
export const isAlt = (event: UiohookKeyboardEvent) => event.keycode === K.Alt || isRightAlt(event);

/** What the key takes back in a field of this kind. */
export function wipedBy(
  { keycode, ctrlKey, shiftKey, altKey, metaKey }: UiohookKeyboardEvent,
  kind: Field['kind'],
): 'line' | 'word' | undefined {
  const isBare = ctrlKey && !shiftKey && !altKey && !metaKey;
  return kind === 'terminal' && isBare ? WIPING_KEYS.get(keycode) : undefined;
}

/** Whether a key that writes nothing leaves the keyboard where it is for sure. */
export function keepsKeyboard(
  event: UiohookKeyboardEvent,
  kind: Field['kind'],
  writesWithAlt: boolean,
): boolean {
  const { keycode, ctrlKey, altKey, metaKey } = event;
  return (
    wipedBy(event, kind) !== undefined ||
    STAYING_KEYS.has(keycode) ||
    (altKey && writesWithAlt && TYPING_KEYS.has(keycode)) ||
    (!altKey && !metaKey && LINE_KEYS.has(keycode) && kind !== 'line') ||
    (ctrlKey && !altKey && !metaKey && EDITING_KEYS.has(keycode))
  );
}
