// What the keys of this keyboard write, in whatever layout is in use.
import type { Keymap } from '../../x11/keymap';
import { HELD, type InputEvent } from '../hook/input';
import { characterOf, compose, isModifier, isOnKeypad, markOf } from './keysyms';

type Press = Pick<InputEvent, 'code' | 'state'>;

/** What a press does to a text. */
export type Stroke =
  /** An empty text is an accent that waits for its letter. */
  | { kind: 'text'; text: string }
  /** `letter` is the one on the key, whatever the layout: Ctrl+C is the same key for everybody. */
  | { kind: 'command'; sign: number; letter: string | undefined; isCtrl: boolean; isAlt: boolean }
  /** Shift and its kin. */
  | { kind: 'modifier' };

const LAYOUT_BITS = 13;

/** The sign that a press means, among those on its key. */
function signOf(keymap: Keymap, { code, state }: Press): number {
  const key = keymap.get(code);
  if (!key) return 0;
  const layout = ((state >> LAYOUT_BITS) & 3) % (key.signs.length / key.levels);
  const signs = key.signs.slice(layout * key.levels, (layout + 1) * key.levels);
  const isShifted = (state & HELD.shift) !== 0;
  if (signs.some(isOnKeypad)) return signs[Number(isShifted !== (state & HELD.numLock) > 0)] ?? 0;
  const [plain = 0, shifted = 0] = signs.slice(state & HELD.altGr && signs[2] ? 2 : 0);
  const isLetter = characterOf(plain) !== characterOf(plain)?.toUpperCase();
  const isLarge = isShifted !== (isLetter && (state & HELD.capsLock) > 0);
  return (isLarge && shifted) || plain;
}

/** Follows the keyboard from press to press. */
export class Keyboard {
  keymap: Keymap = new Map();
  private mark: string | undefined;

  read(press: Press): Stroke {
    const sign = signOf(this.keymap, press);
    if (isModifier(sign)) return { kind: 'modifier' };
    const { mark } = this;
    const accent = markOf(sign);
    const isCtrl = (press.state & HELD.ctrl) > 0;
    const isAlt = (press.state & (HELD.alt | HELD.meta)) > 0;
    const next = isCtrl || isAlt ? undefined : (characterOf(sign) ?? accent);
    this.mark = next !== undefined && mark === undefined ? accent : undefined;
    if (next === undefined)
      return { kind: 'command', sign, letter: this.letterOn(press.code), isCtrl, isAlt };
    if (mark !== undefined) return { kind: 'text', text: compose(mark, next) };
    return { kind: 'text', text: accent === undefined ? next : '' };
  }

  private letterOn(code: number): string | undefined {
    return this.keymap
      .get(code)
      ?.signs.map(characterOf)
      .find((text) => text && /[a-z]/.test(text));
  }
}
