import { setTimeout } from 'node:timers/promises';
import { Turns } from '@shared/turns';
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { connectX11 } from '../../x11/connection';
import { watchKeymap } from '../../x11/keymap';
import type { InputEvent } from '../hook/input';
import { isInSheet } from '../programs/field';
import { type Holder, KeyboardFocus } from '../programs/keyboardFocus';
import { webAddressOf } from '../programs/webAddress';
import { holds } from '../rects';
import type { DesktopWindow } from '../screen/windows';
import type { HookEvent } from '../types';
import { within } from '../within';
import type { EndKey, Entry } from './entry';
import { type EntryResult, isDate, resultOf, showsText, tailOf, WITHOUT_TEXT } from './entryResult';
import { FieldPlaces } from './fieldPlaces';
import { ERASED, KEY_LAG_MS, PASTED } from './followedText';
import { hasInputMethod, isConverted, isConverting } from './inputMethod';
import { Keyboard, type Stroke } from './keyboard';
import { KEY } from './keysyms';
import { MaskedFields } from './maskedFields';
import { Terminals } from './terminals';
import { EMPTY_LINE, edited } from './typedLine';

const USUAL_LAG_MS = 100;
/** How soon an input method answers. */
const CONFIRMING_MS = 150;
const LOOK_AGAIN_MS = 10;
/** Pages glide to where they are scrolled to. */
const SCROLL_MS = 250;

interface TypedEntry extends EntryResult, Pick<HookEvent, 'endKey'> {
  window: DesktopWindow;
  address: Promise<string | undefined>;
}

const END_KEYS = new Map<number, EndKey>([
  [KEY.enter, 'enter'],
  [KEY.keypadEnter, 'enter'],
  [KEY.tab, 'tab'],
  [KEY.backTab, 'tab'],
]);
const ERASERS: readonly number[] = [KEY.backspace, KEY.delete];
const CHOOSERS: readonly number[] = [KEY.up, KEY.down, KEY.pageUp, KEY.pageDown];

const erases = (stroke: Stroke) =>
  stroke.kind === 'command' && (ERASERS.includes(stroke.sign) || (stroke.isCtrl && stroke.letter === 'x'));

const pastes = (stroke: Stroke) =>
  stroke.kind === 'command' && (stroke.sign === KEY.insert || (stroke.isCtrl && stroke.letter === 'v'));

const PASTE: Stroke = { kind: 'command', sign: KEY.insert, letter: undefined, isCtrl: false, isAlt: false };

const undoes = (stroke: Stroke) => stroke.kind === 'command' && stroke.isCtrl && stroke.letter === 'z';

/** Whether it changes a text, as far as keys can tell. */
const changesText = (stroke: Stroke) => stroke.kind === 'text' || erases(stroke) || pastes(stroke);

/** The character that it writes, or what stands for one. */
function typedBy(stroke: Stroke): string {
  if (stroke.kind === 'text') return stroke.text;
  return erases(stroke) || undoes(stroke) ? ERASED : pastes(stroke) ? PASTED : '';
}

/** Gathers keys into entries. */
export class Typing {
  private entry: Entry | null = null;
  /** Where the window stands that has the keyboard. */
  private windowBounds: PhysicalRect | null = null;
  private readonly keyboard = new Keyboard();
  private readonly focus: KeyboardFocus;
  private readonly places: FieldPlaces;
  private readonly terminals = new Terminals();
  private readonly masked: MaskedFields;
  /** Ended because the keyboard went elsewhere, and no key or click has been heard since. */
  private left: Entry | null = null;
  private onInput = () => {};
  private scrolls = 0;
  private unwatchKeymap = () => {};
  /** Each entry takes the text that shows first: keys are often faster than a busy program. */
  private readonly turns = new Turns();
  private movedAt = 0;
  private hasInputMethod = false;
  /** Tab was pressed, which the program has yet to answer. */
  private awaitsMove = false;

  constructor(
    private readonly activeWindow: () => Promise<DesktopWindow | null>,
    /** An entry ended because the keyboard went elsewhere, or its text was sent off. */
    private readonly onEnd: (endKey?: EndKey) => void,
  ) {
    this.places = new FieldPlaces(activeWindow);
    this.masked = new MaskedFields(this.places.placeOf);
    this.focus = new KeyboardFocus(activeWindow, (change, before) => {
      if (change === 'moved') this.leave(before);
      else void this.noteText(before);
    });
  }

  async watch(): Promise<void> {
    const connection = await connectX11();
    this.unwatchKeymap();
    this.unwatchKeymap = await watchKeymap(connection, (keymap) => {
      this.keyboard.keymap = keymap;
    });
    this.hasInputMethod = await hasInputMethod().catch(() => false);
    await this.focus.watch(this.hasInputMethod);
  }

  stop(): void {
    this.entry = null;
    this.unwatchKeymap();
    this.focus.stop();
  }

  changeWindow(): Promise<void> {
    return this.focus.changeWindow();
  }

  get inProgress(): boolean {
    return this.entry !== null;
  }

  /** Where somebody types: the field that has the keyboard, or else its window. */
  get bounds(): PhysicalRect | null {
    return this.places.boundsOf(this.focus.current) ?? this.windowBounds;
  }

  /** Whether a click there goes on with the entry. In a page, the next text may stand far from this one. */
  isInText(point: PhysicalPoint): boolean {
    const { current } = this.focus;
    const { field } = current;
    const isTerminal = this.terminals.is(current);
    // Some terminals tell nothing of what their window holds.
    const bounds = this.places.textBoundsOf(current) ?? (isTerminal ? this.windowBounds : null);
    // The buttons of a number field lie within it.
    const isOneText = isTerminal || (field?.kind === 'line' && !field.isNumber);
    return isOneText && bounds !== null && holds(bounds, point);
  }

  /** The middle button puts in what was selected last. */
  paste(): void {
    this.takeLeft();
    this.focus.typed = PASTED;
    this.entry ??= this.begin();
    this.goOn(this.entry, PASTE);
  }

  /** To be called after the entry has ended that the click may end. */
  click(): void {
    this.takeLeft();
    this.focus.typed = '';
  }

  /** The wheel may have moved the field away from where a click would be in it. */
  async scroll(): Promise<void> {
    const latest = ++this.scrolls;
    await setTimeout(SCROLL_MS);
    if (this.entry && latest === this.scrolls) await this.places.locate(this.focus.current);
  }

  /** Takes note of a key; answers what it does to the entry when it ends it. */
  key(event: InputEvent): EndKey | null {
    const stroke = this.keyboard.read(event);
    if (stroke.kind === 'modifier') return null;
    const left = this.takeLeft();
    const { current } = this.focus;
    this.focus.typed = typedBy(stroke);
    const isTerminal = this.terminals.is(current);
    const endKey = stroke.kind === 'command' && !stroke.isCtrl ? END_KEYS.get(stroke.sign) : undefined;
    if (endKey && left) {
      // Its program was quicker to answer the key than the key was to get here.
      left.endKey = endKey;
      return null;
    }
    // Tab goes to the next part of a date.
    const isIn = endKey === 'enter' ? current.field?.kind === 'page' : isTerminal || isDate(current);
    if (endKey && !isIn) {
      this.awaitsMove = endKey === 'tab' && Date.now() - this.movedAt > USUAL_LAG_MS;
      if (endKey === 'enter' && this.entry && this.isConverted(this.entry)) {
        void this.confirm(this.entry);
        return null;
      }
      return this.entry && endKey;
    }
    // What else a key writes into a terminal's line, such as an earlier command, only the terminal knows.
    if (changesText(stroke) || isTerminal) this.entry ??= this.begin();
    if (this.entry) this.goOn(this.entry, stroke);
    if (isTerminal && this.entry?.line === EMPTY_LINE) this.entry = null;
    // A cell then keeps what it held before.
    if (isInSheet(current.field) && stroke.kind === 'command' && stroke.sign === KEY.escape)
      this.entry = null;
    return null;
  }

  private goOn(entry: Entry, stroke: Stroke): void {
    const sign = stroke.kind === 'command' ? stroke.sign : 0;
    entry.line = edited(entry.line, stroke);
    if (changesText(stroke)) entry.keys++;
    entry.isChoosing = CHOOSERS.includes(sign);
    entry.endsInLetter = stroke.kind === 'text' && /\p{L}/u.test(stroke.text);
    this.terminals.look(this.focus.current);
  }

  /** What the text shows that has the keyboard; null where nothing is typed as a line. */
  private get shownLine(): string | null {
    const { current } = this.focus;
    if (this.terminals.is(current)) return this.terminals.lineOf(current);
    const isLine = current.field?.kind === 'line' && !current.field.isPassword;
    return isLine ? (current.text?.shown ?? '') : null;
  }

  private isConverted({ line }: Entry): boolean {
    const shown = this.hasInputMethod ? this.shownLine : null;
    return shown !== null && isConverted(line.before, shown);
  }

  /** Enter was pressed, which the program gets only if it does not confirm a conversion. */
  private async confirm(entry: Entry): Promise<void> {
    const shown = this.shownLine ?? '';
    const isTerminal = this.terminals.is(this.focus.current);
    const command = this.terminals.end(entry.first);
    const pressedAt = Date.now();
    let isConfirmed = isConverting(shown, entry.endsInLetter);
    while (!isConfirmed && Date.now() - pressedAt < CONFIRMING_MS) {
      await setTimeout(LOOK_AGAIN_MS);
      const now = this.shownLine ?? '';
      // What a terminal shows after Enter stands on another line.
      isConfirmed = isTerminal
        ? now.startsWith(shown) && now.length > shown.length
        : now.trim() !== '' && this.focus.caretMovedAt >= pressedAt;
    }
    if (this.entry !== entry) return;
    entry.endsInLetter = false;
    if (isConfirmed || isConverting(shown, true)) entry.line = { ...entry.line, isUnknown: true };
    if (isConfirmed) return;
    entry.command = command;
    this.onEnd('enter');
  }

  private takeLeft(): Entry | null {
    const { left } = this;
    this.left = null;
    this.onInput();
    return left;
  }

  private begin(): Entry {
    const { current } = this.focus;
    const window = this.windowInUse();
    void this.places.locate(current);
    current.text?.expect();
    this.terminals.begin(current);
    const address = window.then((used) => (used ? webAddressOf(used) : undefined)).catch(() => undefined);
    return {
      first: current,
      line: EMPTY_LINE,
      keys: 0,
      isChoosing: false,
      endsInLetter: false,
      window,
      address,
    };
  }

  private windowInUse(): Promise<DesktopWindow | null> {
    const window = this.activeWindow().catch(() => null);
    void window.then((used) => {
      this.windowBounds = used?.bounds ?? null;
    });
    return window;
  }

  /** The keyboard has gone elsewhere. What had yet to show then was meant for that place. */
  private leave(before: Holder): void {
    const { current } = this.focus;
    if (current.continues === 'same') this.places.replace(before, current);
    void this.places.locate(current).then(() => this.terminals.refresh(current));
    void this.windowInUse();
    this.movedAt = Date.now();
    const { awaitsMove } = this;
    this.awaitsMove = false;
    if (awaitsMove && this.entry) this.entry.first = current;
    const hasShown = !awaitsMove && (showsText(before) || this.terminals.is(before));
    if (!this.entry || current.continues) return;
    if (isDate(before)) this.onEnd('tab');
    else if (hasShown) {
      this.left = this.entry;
      this.onEnd();
    }
  }

  private async noteText(holder: Holder): Promise<void> {
    this.terminals.refresh(holder);
    this.masked.note(holder);
    const { entry } = this;
    const isPage = holder.field?.kind === 'page' && entry !== null;
    // Enter sends off what was written in a page that is a chat.
    if (!isPage || !(await holder.text?.isCleared())) return;
    if (this.entry === entry) this.onEnd('enter');
  }

  /** Ends the entry; null when nothing came of it. */
  async end(endKey: EndKey | undefined, excludeExisting: boolean): Promise<TypedEntry | null> {
    const { entry, focus } = this;
    this.entry = null;
    if (!entry) return null;
    const lateKey = this.left === entry && this.nextInput();
    entry.command ??= this.terminals.end(entry.first);
    const shown = focus.since(entry.first).find(showsText);
    const content = shown?.text?.take(tailOf(entry));
    if (shown && content) entry.taken = { holder: shown, content };
    const { places, terminals, masked, turns } = this;
    const uses = { focus, places, terminals, masked, turns, excludeExisting };
    const [ended, window] = await Promise.all([resultOf(entry, endKey, uses), entry.window, lateKey]);
    const { address, endKey: heardLate } = entry;
    // A page that moves the keyboard while somebody types a password has put its beginning elsewhere.
    const isCut = lateKey && !heardLate && focus.current.field?.isPassword;
    return (
      ended && window && { ...(isCut ? WITHOUT_TEXT : ended), window, address, endKey: endKey ?? heardLate }
    );
  }

  private nextInput(): Promise<void> {
    const heard = new Promise<void>((resolve) => {
      this.onInput = resolve;
    });
    return within(KEY_LAG_MS, heard, undefined);
  }
}
