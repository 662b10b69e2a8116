import { setTimeout } from 'node:timers/promises';
import { UiohookKey, type UiohookKeyboardEvent } from 'uiohook-napi';
import type { PhysicalRect } from '../types';
import { frameOf } from './accessibility/element';
import { type Field, FocusedField, textOf } from './accessibility/focusedField';
import { webAddressOf } from './accessibility/webAddress';
import { insertedText, isTypedOn } from './typedText';
import type { HookEvent } from './types';
import type { DesktopWindow } from './windows';
import { within } from './within';

/** A program may show the last letters a moment after their keys. */
const LAST_LETTERS_MS = 30;
/** How soon a field is empty again whose text was sent off. */
const SEND_MS = 100;
/** How long a program that hangs may hold up the events after it. */
const PATIENCE_MS = 200;
/** In programs that say nothing about their fields a single key is more likely a command. */
const FEWEST_BLIND_KEYS = 2;

const K = UiohookKey;
const TYPING_KEYS = new Set<number>([
  ...Array.from({ length: 26 }, (_, letter) => K[String.fromCharCode(65 + letter) as 'A']),
  ...Array.from({ length: 10 }, (_, digit) => K[digit as 0]),
  ...Array.from({ length: 10 }, (_, digit) => K[`Numpad${digit as 0}`]),
  ...[K.Space, K.Backspace, K.Delete, K.Semicolon, K.Equal, K.Comma, K.Minus, K.Period, K.Slash],
  ...[K.Backquote, K.BracketLeft, K.Backslash, K.BracketRight, K.Quote],
  ...[K.NumpadAdd, K.NumpadSubtract, K.NumpadMultiply, K.NumpadDivide, K.NumpadDecimal],
]);

const ERASERS = new Set<number>([K.Backspace, K.Delete]);

const END_KEYS = new Map<number, 'enter' | 'tab'>([
  [K.Enter, 'enter'],
  [K.NumpadEnter, 'enter'],
  [K.Tab, 'tab'],
]);

const isPaste = ({ keycode, ctrlKey, shiftKey }: UiohookKeyboardEvent) =>
  (ctrlKey && keycode === K.V) || (shiftKey && keycode === K.Insert);

interface Entry {
  /** What stood in the field before; null when the field was not known yet. */
  before: string | null;
  keys: number;
  /** How many letters the keys have written, less those that they took back. */
  letters: number;
  window: Promise<DesktopWindow | null>;
  /** Of the page typed into: the end key often opens another one. */
  address: Promise<string | undefined>;
}

/** What a person typed into one field, from the first key until they finished it or went elsewhere. */
interface TypedEntry extends Pick<HookEvent, 'typedText' | 'secret' | 'endKey'> {
  field: Field | null;
  window: DesktopWindow;
  address: Promise<string | undefined>;
}

/** "line" is an Enter that may have started a new line or sent the text off. */
export type EndKey = 'enter' | 'tab' | 'line';

/** Gathers keys into entries. The text itself comes from the field, never from the keys. */
export class Typing {
  private entry: Entry | null = null;
  private readonly focused: FocusedField;

  constructor(
    private readonly activeWindow: () => Promise<DesktopWindow | null>,
    /** An entry ended because the keyboard went elsewhere. */
    onLeave: () => void,
  ) {
    this.focused = new FocusedField(activeWindow, () => {
      if (this.entry) onLeave();
    });
  }

  watch(): Promise<void> {
    return this.focused.watch();
  }

  stop(): void {
    this.entry = null;
    this.focused.stop();
  }

  get inProgress(): boolean {
    return this.entry !== null;
  }

  /** Where the field stands that has the keyboard. */
  get bounds(): PhysicalRect | null {
    return this.focused.current?.element.bounds ?? null;
  }

  /** Takes note of a key; answers what it does to the entry when it may end it. */
  key(event: UiohookKeyboardEvent): EndKey | null {
    const endKey = END_KEYS.get(event.keycode);
    if (endKey) {
      if (endKey === 'tab' && !this.entry) this.focused.expectMove();
      const inPage = endKey === 'enter' && this.focused.current?.kind === 'page';
      if (inPage && this.entry) this.entry.letters++;
      return this.entry && (inPage ? 'line' : endKey);
    }
    const writes = TYPING_KEYS.has(event.keycode) && !event.ctrlKey && !event.altKey && !event.metaKey;
    if (!writes && !isPaste(event)) return null;
    this.entry ??= this.begin();
    this.entry.keys++;
    const erases = ERASERS.has(event.keycode);
    this.entry.letters = Math.max(0, this.entry.letters + (erases ? -1 : 1));
    this.focused.expect(erases ? 'eraser' : 'letter');
    return null;
  }

  private begin(): Entry {
    const window = this.usedWindow();
    const address = window.then((used) => (used ? webAddressOf(used) : undefined)).catch(() => undefined);
    return { before: this.focused.current?.text ?? null, keys: 0, letters: 0, window, address };
  }

  private async usedWindow(): Promise<DesktopWindow | null> {
    const window = await this.activeWindow();
    if (window) this.focused.locate(window).catch(() => {});
    return window;
  }

  /** Ends the entry; null when nothing came of it. */
  async end(endKey: EndKey | undefined, excludeExisting: boolean): Promise<TypedEntry | null> {
    if (endKey === 'line') return this.endIfSent();
    const entry = this.entry;
    this.entry = null;
    if (!entry) return null;
    const known = this.focused.current;
    const last = known?.text ?? null;
    if (endKey === 'tab') this.focused.expectMove();
    const [window, field] = await Promise.all([
      entry.window,
      known ?? within(PATIENCE_MS, this.focused.found(), null),
    ]);
    if (!window) return null;
    const { address } = entry;
    if (!field) {
      const blind =
        entry.keys >= FEWEST_BLIND_KEYS &&
        !(await within(PATIENCE_MS, frameOf(window), null).catch(() => null));
      return blind ? { field: null, window, address, secret: false, endKey } : null;
    }
    if (field.element.isPassword) return { field, window, address, secret: true, endKey };
    const text = await this.finalText(field, last);
    const before = entry.before ?? field.textAtFocus;
    // A text that was first read after the first letters may hold them already.
    const isOld = entry.before !== null || entry.letters === 0;
    if (isOld && text === before && text !== null && field.kind !== 'terminal') return null;
    const whole = field.kind === 'line' && !excludeExisting;
    const typedText = whole ? text : partTyped(before, text, entry.letters);
    return {
      field: { ...field, text },
      window,
      address,
      secret: false,
      endKey,
      typedText: typedText || undefined,
    };
  }

  private async endIfSent(): Promise<TypedEntry | null> {
    const { entry } = this;
    const field = this.focused.current;
    const sent = field?.text;
    if (!entry || !sent) return null;
    await setTimeout(SEND_MS);
    const left = await within(PATIENCE_MS, textOf(field.ref), sent).catch(() => '');
    const window = await entry.window;
    if (left === null || left.length >= sent.length || !window) return null;
    if (this.entry === entry) this.entry = null;
    const text = field.followed ? await field.followed.complete(sent) : sent;
    // The Enter that sent it wrote nothing.
    const typedText = partTyped(entry.before ?? field.textAtFocus, text, entry.letters - 1) || undefined;
    const { address } = entry;
    return { field: { ...field, text }, window, address, secret: false, endKey: 'enter', typedText };
  }

  /** The end key may have emptied the field already, or closed its window: then the last known text counts. */
  private async finalText({ ref, followed }: Field, last: string | null): Promise<string | null> {
    const told = followed && (await followed.complete(null));
    if (told !== null) return told;
    await setTimeout(LAST_LETTERS_MS);
    const text = await within(PATIENCE_MS, textOf(ref), null).catch(() => null);
    if (text !== null && (last === null || isTypedOn(last, text))) return text;
    return followed?.isBehind ? null : last;
  }
}

/** Null where it is not known what stood there before: that may be anything. */
function partTyped(before: string | null, after: string | null, letters: number): string | null {
  return before === null || after === null ? null : insertedText(before, after, letters);
}
