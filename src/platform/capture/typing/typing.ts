import { setTimeout } from 'node:timers/promises';
import type { UiohookKeyboardEvent } from 'uiohook-napi';
import type { PhysicalPoint, PhysicalRect } from '../../types';
import type { Field } from '../accessibility/field';
import { textOf } from '../accessibility/fieldText';
import { FocusedField } from '../accessibility/focusedField';
import { takesNoText } from '../accessibility/keyboardFocus';
import { webAddressOf } from '../accessibility/webAddress';
import { holds } from '../rects';
import type { DesktopWindow } from '../screen/windows';
import type { HookEvent } from '../types';
import { within } from '../within';
import { KEY_LAG_MS } from './followedText';
import {
  type Entry,
  isHidden,
  PATIENCE_MS,
  partTyped,
  type Told,
  toldBy,
  toldOf,
  UNTOLD,
} from './typedEntry';
import { visible } from './typedText';
import {
  changesLine,
  endKeyOf,
  erases,
  isAlt,
  isPaste,
  isRightAlt,
  keepsKeyboard,
  spoilsCount,
  wipedBy,
  writes,
} from './typingKeys';

/** How often to look whether a field is empty again because its text was sent off, and how long a server may take. */
const SEND_MS = 100;
const MOST_SENDING = 10;
const DIRECT_MS = 1000;
/** Pages glide to where they are scrolled to. */
const SCROLL_MS = 250;
/** In programs that say nothing about their fields a single key is more likely a command. */
const FEWEST_BLIND_KEYS = 2;

/** What a person typed into one field, from the first key until they finished it or went elsewhere. */
interface TypedEntry extends Told, Pick<HookEvent, 'endKey'> {
  window: DesktopWindow;
  address: Promise<string | undefined>;
}

/** "line" is an Enter that may have started a new line or sent the text off. */
export type EndKey = 'enter' | 'tab' | 'line';

/** Gathers keys into entries. */
export class Typing {
  private entry: Entry | null = null;
  /** Where the window stands that was typed into last. */
  windowBounds: PhysicalRect | null = null;
  private activePid = 0;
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
    private readonly onLeave: () => void,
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
      this.leave(this.entry);
    });
  }

  private leave(entry: Entry): void {
    this.left = entry;
    this.onLeave();
  }

  /** Another window has become the active one. Not every program tells that it has got the keyboard. */
  async changeWindow(): Promise<void> {
    const window = await this.activeWindow();
    const { entry, activePid } = this;
    if (!window || window.pid === activePid) return;
    this.activePid = window.pid;
    if (entry && (await entry.window)?.pid === activePid && entry === this.entry) this.leave(entry);
    await this.focused.leaveProgram(activePid);
  }

  async watch(): Promise<void> {
    await Promise.all([this.focused.watch(), this.changeWindow()]);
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

  /** Whether a click there goes on with the entry. In a page, the next text may stand far from this one. */
  isInText(point: PhysicalPoint): boolean {
    const { direct, current, isPage } = this.focused;
    // The buttons of a number field lie within it.
    const isNumber = !direct && current?.element.controlType === 'Spinner';
    return !isPage && !isNumber && this.bounds !== null && holds(this.bounds, point);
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
    const endKey = endKeyOf(event);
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
    if (!writes(event) && !isPaste(event)) {
      this.command(event);
      return null;
    }
    this.entry ??= this.begin(left !== null && !left.mayLeave);
    this.goOn(this.entry);
    this.entry.keys++;
    this.entry.isChoosing = false;
    this.entry.mayLeave = false;
    this.entry.isPasted ||= isPaste(event);
    this.entry.letters = Math.max(0, this.entry.letters + (erases(event) ? -1 : 1));
    this.focused.expect(erases(event) ? 'eraser' : writes(event) ? 'letter' : 'paste');
    return null;
  }

  private takeLeft(): Entry | null {
    const { left } = this;
    this.left = null;
    this.onInput();
    return left;
  }

  /** A key that writes nothing may still move the keyboard. */
  private command(event: UiohookKeyboardEvent): void {
    if (isAlt(event)) this.writesWithAlt = isRightAlt(event);
    const { kind = 'line' } = this.focused.current ?? {};
    const wiped = wipedBy(event, kind);
    if (wiped === 'line') this.entry = null;
    const isSpoilt = kind === 'terminal' ? wiped === 'word' : spoilsCount(event);
    if (isSpoilt && this.entry) this.entry.isMiscounted = true;
    if (this.entry) this.entry.isChoosing = changesLine(event);
    if (keepsKeyboard(event, kind, this.writesWithAlt)) return;
    if (this.entry) this.entry.mayLeave = true;
    this.focused.mayMove();
  }

  private goOn(entry: Entry): void {
    const { goesOn } = entry;
    if (!goesOn) return;
    const stay = goesOn.after.next ?? this.focused.stay;
    if (goesOn.in === 'new field') {
      entry.before = null;
      // WebKit tells of the first letter in a field before it tells that the field has the keyboard.
      const shown = stay.holder ? goesOn.after.lettersOf(stay.holder) : 0;
      entry.opening = shown > entry.letters ? entry.letters : entry.letters - shown;
    }
    entry.goesOn = undefined;
    entry.stay = stay;
    entry.wasKnown = true;
  }

  private moveOn(endKey: EndKey | undefined): void {
    if (endKey === 'tab') this.focused.expectMove();
    else if (endKey === 'enter' && this.focused.current?.kind !== 'terminal') this.focused.mayMove();
  }

  private begin(isRest: boolean): Entry {
    const window = this.usedWindow();
    const address = window.then((used) => (used ? webAddressOf(used) : undefined)).catch(() => undefined);
    const { current, stay } = this.focused;
    current?.followed?.begin();
    const before = current?.text ?? null;
    return {
      stay,
      wasKnown: current !== null,
      before,
      keys: 0,
      letters: 0,
      opening: 0,
      breaks: 0,
      isRest,
      isPasted: false,
      isMiscounted: false,
      isChoosing: false,
      mayLeave: false,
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
    if (field === 'unknown')
      return (await this.isCommand(entry, window, endKey)) ? null : { ...UNTOLD, window, address };
    const told =
      field &&
      (await toldOf(entry, field, {
        key: endKey,
        last: current?.ref === field.ref ? current.text : null,
        excludeExisting,
        hasKeyboard: () => this.focused.stay.holder === field.ref,
      }));
    return told && { ...told, window, address };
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
    const typedText = visible(
      partTyped(entry, field, entry.before ?? field.textAtFocus, text, entry.letters - 1),
    );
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
}
