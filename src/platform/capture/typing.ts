import { setTimeout } from 'node:timers/promises';
import { UiohookKey, type UiohookKeyboardEvent } from 'uiohook-napi';
import type { PhysicalPoint, PhysicalRect } from '../types';
import type { Field } from './accessibility/field';
import { textOf } from './accessibility/fieldText';
import { FocusedField } from './accessibility/focusedField';
import { isUnseen, lookForDots } from './accessibility/hiddenText';
import { takesNoText } from './accessibility/keyboardFocus';
import { isPasswordField } from './accessibility/tree';
import { webAddressOf } from './accessibility/webAddress';
import { KEY_LAG_MS } from './followedText';
import type { KeyboardStay } from './keyboardStay';
import { insertedText, isDots, isTypedOn, typedOnLine, visible, withoutUnit } from './typedText';
import type { HookEvent } from './types';
import type { DesktopWindow } from './windows';
import { within } from './within';

/** A program may show the last letters a moment after their keys. */
const LAST_LETTERS_MS = 30;
/** How soon a field shows the entry that was chosen from its list. */
const CHOICE_MS = 100;
/** How often to look whether a field is empty again because its text was sent off, and how long a server may take. */
const SEND_MS = 100;
const MOST_SENDING = 10;
/** How long a program that hangs may hold up the events after it. */
const PATIENCE_MS = 200;
const DIRECT_MS = 1000;
/** Pages glide to where they are scrolled to. */
const SCROLL_MS = 250;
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

/** Keys that leave the keyboard in its field, also while Ctrl is held. */
const STAYING_KEYS = new Set<number>([
  ...[K.Shift, K.ShiftRight, K.Ctrl, K.CtrlRight, K.Alt, K.AltRight, K.Meta, K.MetaRight, K.CapsLock],
  ...[K.NumLock, K.ArrowLeft, K.ArrowRight, K.Home, K.End, K.Backspace, K.Delete],
]);
const EDITING_KEYS = new Set<number>([K.A, K.C, K.X, K.Y, K.Z]);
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

const isPaste = ({ keycode, ctrlKey, shiftKey }: UiohookKeyboardEvent) =>
  (ctrlKey && keycode === K.V) || (shiftKey && keycode === K.Insert);

interface Entry {
  /** Where the keyboard was at the first key. */
  stay: KeyboardStay;
  /** Whether the field was known by then. */
  wasKnown: boolean;
  /**
   * The key went to something that takes no text, and may have opened a field: tables do so in their cells. Or the field
   * was built anew.
   */
  goesOn?: { in: 'new field' | 'same field'; after: KeyboardStay };
  /** How many letters opened it. A page does not show them, a cell does. */
  opening: number;
  /** What stood in the field before; null when the field was not known yet. */
  before: string | null;
  keys: number;
  /** How many letters the keys have written, less those that they took back. */
  letters: number;
  /** How many of them are line breaks. */
  breaks: number;
  isPasted: boolean;
  /** A word was taken back, so `letters` no longer tells which text is the person's. */
  isMiscounted: boolean;
  /** The last key may have marked an entry of a list that Enter puts into the field. */
  isChoosing: boolean;
  /** The key that ended it, when it was heard too late to do so. */
  endKey?: 'enter' | 'tab';
  window: Promise<DesktopWindow | null>;
  /** Of the page typed into: the end key often opens another one. */
  address: Promise<string | undefined>;
}

/** What a person typed into one field, from the first key until they finished it or went elsewhere. */
interface TypedEntry extends Pick<HookEvent, 'typedText' | 'secret' | 'endKey'> {
  field: Pick<Field, 'element' | 'text'> | null;
  window: DesktopWindow;
  address: Promise<string | undefined>;
}

/** "line" is an Enter that may have started a new line or sent the text off. */
export type EndKey = 'enter' | 'tab' | 'line';

/** Gathers keys into entries. The text itself comes from the field, never from the keys. */
export class Typing {
  private entry: Entry | null = null;
  /** Where the window stands that was typed into last. */
  windowBounds: PhysicalRect | null = null;
  private readonly focused: FocusedField;
  /** Ended because the keyboard went elsewhere, and no key or click has been heard since. */
  private left: Entry | null = null;
  private onInput = () => {};
  private scrolls = 0;
  /** The right Alt key writes letters on many keyboards. */
  private writesWithAlt = false;

  constructor(
    private readonly activeWindow: () => Promise<DesktopWindow | null>,
    /** An entry ended because the keyboard went elsewhere. */
    onLeave: () => void,
  ) {
    this.focused = new FocusedField(activeWindow, (stay, isRenewed = false) => {
      // The keys since the last click may have been for what only now tells that it has the keyboard.
      const isEarly = this.entry?.stay === stay && !stay.owns(stay) && !this.focused.direct?.isOpen;
      if (!this.entry || isEarly) return;
      const opensField = this.focused.holders.takesNoText(stay.holder) && !this.focused.direct;
      if (isRenewed || opensField) {
        this.entry.goesOn = { in: isRenewed ? 'same field' : 'new field', after: stay };
        return;
      }
      this.left = this.entry;
      onLeave();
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
    const { direct, current } = this.focused;
    return direct ? direct.bounds : (current?.element.bounds ?? null);
  }

  /** To be called after the entry has ended that the click may end. */
  click(point: PhysicalPoint): void {
    this.takeLeft();
    this.focused.mayMove(point);
  }

  /** The wheel may have moved the field away from where a click would be in it. */
  async scroll(): Promise<void> {
    const latest = ++this.scrolls;
    await setTimeout(SCROLL_MS);
    if (this.entry && latest === this.scrolls) await this.usedWindow();
  }

  /** Takes note of a key; answers what it does to the entry when it may end it. */
  key(event: UiohookKeyboardEvent): EndKey | null {
    const left = this.takeLeft();
    const endKey = END_KEYS.get(event.keycode);
    if (endKey && left) {
      // Its program was quicker to answer the key than the key was to get here.
      left.endKey = endKey;
      this.focused.mayMove();
      return null;
    }
    if (endKey) {
      const inPage = endKey === 'enter' && this.focused.isPage;
      if (inPage && this.entry) {
        this.entry.letters++;
        this.entry.breaks++;
      }
      if (!this.entry && !inPage) this.moveOn(endKey);
      return this.entry && (inPage ? 'line' : endKey);
    }
    const writes = TYPING_KEYS.has(event.keycode) && !event.ctrlKey && !event.altKey && !event.metaKey;
    if (!writes && !isPaste(event)) {
      this.command(event);
      return null;
    }
    this.entry ??= this.begin();
    this.goOn(this.entry);
    this.entry.keys++;
    this.entry.isChoosing = false;
    this.entry.isPasted ||= isPaste(event);
    const erases = ERASERS.has(event.keycode);
    this.entry.letters = Math.max(0, this.entry.letters + (erases ? -1 : 1));
    this.focused.expect(erases ? 'eraser' : writes ? 'letter' : 'paste');
    return null;
  }

  private takeLeft(): Entry | null {
    const { left } = this;
    this.left = null;
    this.onInput();
    return left;
  }

  /** A key that writes nothing may still move the keyboard. */
  private command({ keycode, ctrlKey, shiftKey, altKey, metaKey }: UiohookKeyboardEvent): void {
    if (keycode === K.Alt || keycode === K.AltRight) this.writesWithAlt = keycode === K.AltRight;
    const { kind = 'line' } = this.focused.current ?? {};
    const wiped =
      kind === 'terminal' && ctrlKey && !shiftKey && !altKey && !metaKey && WIPING_KEYS.get(keycode);
    if (wiped === 'line') this.entry = null;
    if (wiped === 'word' && this.entry) this.entry.isMiscounted = true;
    if (this.entry) this.entry.isChoosing = LINE_KEYS.has(keycode);
    const stays =
      wiped ||
      STAYING_KEYS.has(keycode) ||
      (altKey && this.writesWithAlt && TYPING_KEYS.has(keycode)) ||
      (!altKey && !metaKey && LINE_KEYS.has(keycode) && kind !== 'line') ||
      (ctrlKey && !altKey && !metaKey && EDITING_KEYS.has(keycode));
    if (!stays) this.focused.mayMove();
  }

  private goOn(entry: Entry): void {
    const { goesOn } = entry;
    if (!goesOn) return;
    if (goesOn.in === 'new field') {
      entry.before = null;
      entry.opening = entry.letters;
    }
    entry.goesOn = undefined;
    entry.stay = goesOn.after.next ?? this.focused.stay;
    entry.wasKnown = true;
  }

  private moveOn(endKey: EndKey | undefined): void {
    if (endKey === 'tab') this.focused.expectMove();
    else if (endKey === 'enter' && this.focused.current?.kind !== 'terminal') this.focused.mayMove();
  }

  private begin(): Entry {
    const window = this.usedWindow();
    const address = window.then((used) => (used ? webAddressOf(used) : undefined)).catch(() => undefined);
    const { current, stay } = this.focused;
    const before = current?.text ?? null;
    return {
      stay,
      wasKnown: current !== null,
      before,
      keys: 0,
      letters: 0,
      opening: 0,
      breaks: 0,
      isPasted: false,
      isMiscounted: false,
      isChoosing: false,
      window,
      address,
    };
  }

  private async usedWindow(): Promise<DesktopWindow | null> {
    const window = await this.activeWindow();
    this.windowBounds = window?.bounds ?? null;
    if (window) this.focused.locate(window).catch(() => {});
    return window;
  }

  /** Ends the entry; null when nothing came of it. */
  async end(endKey: EndKey | undefined, excludeExisting: boolean): Promise<TypedEntry | null> {
    if (endKey === 'line') return this.endIfSent();
    const entry = this.entry;
    this.entry = null;
    if (!entry) return null;
    this.goOn(entry);
    const lateKey = this.left === entry && this.nextInput();
    const [ended] = await Promise.all([this.finish(entry, endKey, excludeExisting), lateKey]);
    return ended && { ...ended, endKey: endKey ?? entry.endKey };
  }

  /** The key that moved the keyboard may still be on its way. */
  private nextInput(): Promise<void> {
    const heard = new Promise<void>((resolve) => {
      this.onInput = resolve;
    });
    return within(KEY_LAG_MS, heard, undefined);
  }

  private async finish(
    entry: Entry,
    endKey: 'enter' | 'tab' | undefined,
    excludeExisting: boolean,
  ): Promise<TypedEntry | null> {
    const { current, stay, direct } = this.focused;
    this.focused.direct = null;
    this.moveOn(endKey);
    const window = await entry.window;
    if (!window) return null;
    const { wasKnown, address } = entry;
    const into = direct && (await within(DIRECT_MS, direct.result(entry.letters), null));
    if (into) return { field: into, window, address, secret: false, typedText: into.text || undefined };
    const field = await this.focused.holders.target(entry.stay, stay, { wasKnown, pid: window.pid });
    // Without proof of its field the text is not told: it may be a password.
    const untold = { field: null, window, address, secret: false };
    if (field === 'unknown') return (await this.isCommand(entry, window, endKey)) ? null : untold;
    if (!field) return null;
    const secret = { ...untold, field: asPasswordField(field), secret: true };
    if (field.element.isPassword) return secret;
    const last = current?.ref === field.ref ? current.text : null;
    const told = await toldBy(field);
    const typed = told ?? (await this.finalText(field, last));
    const text = (endKey === 'enter' && entry.isChoosing && (await this.chosenText(field))) || typed;
    await lookForDots({ ...field, text });
    const hidesText = await isHidden(field);
    if (hidesText || isDots(text)) return secret;
    // A field may refuse letters, as a full one does, but those that it did not show may also have gone elsewhere.
    const isCut = field.followed?.isBehind && (text === null || entry.stay.overflows());
    if (isCut || (hidesText === null && told === null)) return untold;
    const known = entry.stay.holder === field.ref ? entry.before : null;
    const before = known ?? field.textAtFocus;
    if (field.kind === 'terminal') {
      const typedText = typedInTerminal(entry, before, [text, last]);
      return {
        ...untold,
        field: { ...field, text },
        // Keys that rule a pager or an editor do not show either.
        secret: typedText === '' && entry.letters > 0 && (endKey ?? entry.endKey) === 'enter',
        typedText: visible(typedText),
      };
    }
    // A text that was first read after the first letters may hold them already.
    const isRetyped = told !== null && entry.letters === Array.from(told).length;
    const isOld = entry.letters === 0 || (known !== null && !isRetyped);
    if (isOld && text === before && text !== null) return null;
    if (isUnseen({ ...field, text })) return { ...untold, field: { ...field, text: null } };
    const whole = field.kind === 'line' && !excludeExisting;
    // Where each paragraph is a field of its own, Enter writes nothing into it.
    const letters = entry.letters - entry.opening - (text?.includes('\n') ? 0 : entry.breaks);
    const typedText = whole ? writtenIn(field, before, text) : partTyped(before, text, letters);
    return {
      field: { ...field, text },
      window,
      address,
      secret: false,
      typedText: visible(typedText),
    };
  }

  /** Keys that went nobody knows where are an entry without text, unless they were most likely commands. */
  private async isCommand(entry: Entry, window: DesktopWindow, endKey?: EndKey): Promise<boolean> {
    if (entry.keys < FEWEST_BLIND_KEYS) return true;
    return !endKey && within(PATIENCE_MS, takesNoText(window), false).catch(() => false);
  }

  private async endIfSent(): Promise<TypedEntry | null> {
    const { entry } = this;
    const { current: field, stay } = this.focused;
    const sent = field?.text;
    if (!entry?.wasKnown || !sent) return null;
    // An answer in the field spoils the count of its letters.
    const wasOwn = stay.owns(entry.stay);
    const window = await entry.window;
    if (!(await this.isSentOff(entry, field, sent)) || window?.pid !== field.pid) return null;
    const hidesText = await isHidden(field);
    if (hidesText || !(wasOwn || stay.owns(entry.stay))) return null;
    if (this.entry === entry) this.entry = null;
    const told = await toldBy(field);
    const text = told ?? (hidesText === null || field.followed?.isBehind ? null : sent);
    // The Enter that sent it wrote nothing.
    const typedText = visible(partTyped(entry.before ?? field.textAtFocus, text, entry.letters - 1));
    const { address } = entry;
    return { field: { ...field, text }, window, address, secret: false, endKey: 'enter', typedText };
  }

  /** Looks until more is typed, which can also take letters away, or until something else ends the entry. */
  private async isSentOff(entry: Entry, field: Field, sent: string): Promise<boolean> {
    const { keys } = entry;
    for (let look = 0; look < MOST_SENDING; look++) {
      await setTimeout(SEND_MS);
      if (look > 0 && this.entry !== entry) return false;
      if (field.followed?.wasSentOff) return true;
      const left = await within(PATIENCE_MS, textOf(field.ref), sent).catch(() => '');
      if (look > 0 && entry.keys !== keys) return false;
      if (left === null || left.length < sent.length) return left !== null;
    }
    return false;
  }

  /** What Enter has put into a line that goes on having the keyboard. */
  private async chosenText({ ref, kind }: Field): Promise<string | null> {
    await setTimeout(CHOICE_MS);
    if (kind !== 'line' || this.focused.stay.holder !== ref) return null;
    return within(PATIENCE_MS, textOf(ref), null).catch(() => null);
  }

  /** The end key may have emptied the field already, or closed its window: then the last known text counts. */
  private async finalText({ ref, followed }: Field, last: string | null): Promise<string | null> {
    await setTimeout(LAST_LETTERS_MS);
    const text = await within(PATIENCE_MS, textOf(ref), null).catch(() => null);
    if (text !== null && (last === null || isTypedOn(last, text))) return text;
    return followed?.isBehind ? null : last;
  }
}

/** The text where the field itself has told of every change. */
const toldBy = async ({ followed }: Field) => (await followed?.complete(null)) ?? null;

/** Whether the field is for passwords by now; null when it does not answer any more. */
const isHidden = ({ ref }: Field) => within(PATIENCE_MS, isPasswordField(ref), null).catch(() => null);

/** Blurs are for fields that say they are for passwords. */
const asPasswordField = (field: Field): Field => ({
  ...field,
  element: { ...field.element, isPassword: true },
});

/** Qt counts what a spin box shows around its number as a part of the text. */
function writtenIn({ element }: Field, before: string | null, text: string | null): string | null {
  const isQtNumber = element.controlType === 'Spinner' && element.frameworkId === 'Qt';
  return isQtNumber && text !== null ? withoutUnit(before, text) : text;
}

/** From the first text that tells it: what a program writes in answer may come before the last letters show. */
function typedInTerminal(
  { letters, isPasted, isMiscounted }: Entry,
  before: string | null,
  texts: readonly (string | null)[],
): string | null {
  if (before === null || isMiscounted) return null;
  const typed = texts.map((text) => (text === null ? null : typedOnLine(before, text, letters, isPasted)));
  return typed.find((line) => line !== null) ?? null;
}

/** Null where it is not known what stood there before: that may be anything. */
function partTyped(before: string | null, after: string | null, letters: number): string | null {
  return before === null || after === null ? null : insertedText(before, after, letters);
}
