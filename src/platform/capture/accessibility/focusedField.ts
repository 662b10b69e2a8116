import { setTimeout } from 'node:timers/promises';
import type { PhysicalPoint } from '../../types';
import { holds } from '../rects';
import type { DesktopWindow } from '../screen/windows';
import { KeyboardStay } from '../typing/keyboardStay';
import { type AccessibilityEvent, listen, processOf, type Ref } from './bus';
import { ClickedDrawing } from './clickedDrawing';
import { DateEntry, type DateField, dateFieldAround } from './dateEntry';
import type { DirectEntry } from './directEntry';
import { placementAround } from './element';
import type { Field } from './field';
import { FieldReader } from './fieldReader';
import {
  claimOver,
  fieldOfComboBox,
  fieldOfEntry,
  hasKeyboard,
  hasKeyboardWithin,
  isLetter,
  keepsKeyboard,
  markedEntries,
} from './keyboardClaims';
import { focusedIn } from './keyboardFocus';
import { KnownHolders } from './knownHolders';
import { OpenDocuments } from './openDocuments';
import { isRenewed } from './renewedField';
import { controlTypeOf, DATE_PARTS } from './roles';
import { SheetInUse } from './sheetInUse';
import { isAlive, isBrowser, isBrowserToolkit, knownToolkitOf, roleOf, sameRef } from './tree';

const WINDOW_LOOKS = 10;
const LOOK_AGAIN_MS = 20;
const EVENTS = ['object:state-changed:focused', 'object:text-changed', 'object:active-descendant-changed'];

/** Stays in which letters may still show. */
const MOST_STAYS = 5;

/** Knows the text field that has the keyboard, and keeps its text current while somebody types. */
export class FocusedField {
  private field: Field | null = null;
  /** Its holder may be a text field or not. */
  private latestStay = new KeyboardStay();
  private recentStays: KeyboardStay[] = [];
  readonly holders = new KnownHolders();
  private readonly documents = new OpenDocuments();
  private finding: Promise<void> = Promise.resolve();
  private focusMoved = () => {};
  private checking = false;
  private claims: Promise<void> = Promise.resolve();
  /** The text field in the drop-down that has told of the keyboard. */
  private inComboBox: Promise<Ref | undefined> = Promise.resolve(undefined);
  private readonly sheet = new SheetInUse(
    (pid) => this.windowOf(pid),
    () => this.holder,
  );
  private readonly fields = new FieldReader(this.sheet, (pid) => this.windowOf(pid));
  private readonly drawing: ClickedDrawing;
  private date: DateField | null = null;
  /** The entry in progress, when it goes straight into a cell or a shape. */
  direct: DirectEntry | null = null;
  private quit: (() => void) | null = null;
  private stopped = true;

  constructor(
    private readonly activeWindow: () => Promise<DesktopWindow | null>,
    /** The keyboard left what had it in this stay; `isRenewed` when that was built anew and has it again. */
    private readonly onLeave: (stay: KeyboardStay, isRenewed?: boolean) => void,
  ) {
    this.drawing = new ClickedDrawing(activeWindow);
  }

  get stay(): KeyboardStay {
    return this.latestStay;
  }

  private set stay(stay: KeyboardStay) {
    this.latestStay = stay;
    this.recentStays = [...this.recentStays.slice(1 - MOST_STAYS), stay];
  }

  private get holder(): Ref | null {
    return this.stay.holder;
  }

  async watch(): Promise<void> {
    this.stopped = false;
    const quit = await listen(EVENTS, (event) => this.hear(event));
    if (this.stopped) {
      quit();
      return;
    }
    this.quit = quit;
    const window = await this.activeWindow();
    const focused = window && (await focusedIn(window));
    if (focused && !this.holder) this.adopt(focused, true);
  }

  stop(): void {
    this.stopped = true;
    this.quit?.();
    this.quit = null;
    this.field = null;
    this.stay = new KeyboardStay();
    this.fields.clear();
    this.documents.clear();
    this.sheet.hasKeys = false;
    this.direct = null;
  }

  /** A key was pressed that changes the text. */
  expect(key: 'letter' | 'eraser' | 'paste'): void {
    if (key === 'letter') this.direct ??= this.directEntry();
    this.direct?.key();
    this.fields.expect(this.holder, key === 'eraser' ? 'eraser' : 'letter');
    if (key !== 'eraser') this.stay.type(key === 'letter');
  }

  private directEntry(): DirectEntry | null {
    const cell = this.sheet.newEntry();
    if (cell) return cell;
    if (this.date && this.date.part === this.holder) return new DateEntry(this.date);
    // The field that had the keyboard before may not tell that it has lost it.
    const isInField = this.field !== null && this.stay.isCertain;
    return isInField ? null : this.drawing.newEntry();
  }

  /** The field as far as it is known at this very moment; null when what has the keyboard takes no text. */
  get current(): Field | null {
    return this.field;
  }

  /** Whether Enter starts a new line there. */
  get isPage(): boolean {
    return this.direct ? this.direct.isPage : this.field?.kind === 'page';
  }

  /** The field once the search that is under way has ended. */
  async found(): Promise<Field | null> {
    for (let search: unknown; search !== this.finding; ) {
      search = this.finding;
      await search;
    }
    return this.field;
  }

  /** A key was pressed that moves the keyboard on: the next letter belongs to another field. */
  expectMove(): void {
    const next = this.stay.mayMove(null);
    if (next === this.stay) return;
    this.field = null;
    this.stay = next;
    this.finding = new Promise((resolve) => {
      this.focusMoved = resolve;
    });
  }

  /** The windows of this process are no longer in use. */
  async leaveProgram(pid: number): Promise<void> {
    const { holder } = this;
    if (!holder || (await processOf(holder[0])) !== pid || holder !== this.holder) return;
    this.sheet.hasKeys = false;
    this.expectMove();
  }

  /** A click, or a key that moves the keyboard on only in some programs. */
  mayMove(click?: PhysicalPoint): void {
    const { field } = this;
    this.direct?.settle();
    if (click) this.drawing.note(click).catch(() => {});
    if (click && field && this.stay.isCertain && holds(field.element.bounds, click)) return;
    this.stay = this.stay.mayMove(this.holder, click);
    if (field) this.stay.locate(field.element.bounds);
  }

  /** Finds out anew where the field stands: its window may have moved since it got the keyboard. */
  async locate(window: DesktopWindow): Promise<void> {
    const field = await this.found();
    if (field) await this.fields.locate(field, window);
  }

  private hear(event: AccessibilityEvent): void {
    const { name, source, detail, value, content } = event;
    if (name === 'StateChanged') {
      if (detail === 'focused' && value === 1) this.claim(source);
      else if (detail === 'focused') this.lose(source);
      return;
    }
    if (name === 'ActiveDescendantChanged') this.sheet.noteSelection(source).catch(() => {});
    // GTK 4 tells of all kinds of changes, such as a moved caret, whoever listens.
    if (name !== 'TextChanged') return;
    if (detail.startsWith('insert')) {
      const stay = this.recentStays.findLast(({ holder }) => sameRef(holder, source)) ?? this.stay;
      stay.hear(source, Array.from(String(content).replace(/[\n\t]/g, '')).length);
    }
    this.fields.hear(event);
    if (this.field && source[0] === this.field.ref[0]) this.fields.refresh(() => this.field);
    if (!sameRef(this.holder, source)) void this.adoptIfFocused(event);
  }

  /** An entry that is only marked in a list leaves the keyboard to the field above it. */
  private claim(ref: Ref): void {
    const isAnother = () => this.holder?.[0] !== ref[0];
    const entries = markedEntries(ref);
    const isQt = knownToolkitOf(ref) === 'Qt';
    if (entries.length === 0 || (isAnother() && !isQt)) {
      this.adopt(ref, true);
      return;
    }
    this.claims = this.claims.then(async () => {
      if (isAnother()) {
        if (await this.isInUse(ref).catch(() => false)) this.adopt(ref, true);
        return;
      }
      await this.inComboBox;
      const isEntry = entries.includes(await roleOf(ref).catch(() => 0));
      const owner = isEntry ? await fieldOfEntry(ref).catch(() => undefined) : undefined;
      const field = isEntry && this.holder ? this.holders.look(this.holder) : undefined;
      if (!owner && (await field?.catch(() => null))) return;
      if (this.holder && (await keepsKeyboard(this.holder, ref).catch(() => false))) return;
      const claimant = owner ?? ref;
      const isRenewed = await this.isRenewed(claimant).catch(() => false);
      // Another one may have taken its place already.
      const isThere = isQt || (await isAlive(claimant));
      if (isThere && !isAnother()) this.adopt(claimant, true, isRenewed);
    });
  }

  /** Qt tells of the keyboard in its windows also while another program has it. */
  private async isInUse([program]: Ref): Promise<boolean> {
    const pid = await processOf(program);
    const window = await this.windowOf(pid);
    return !window || window.pid === pid;
  }

  private async isRenewed(control: Ref): Promise<boolean> {
    const { holder, stay } = this;
    if (!holder || sameRef(holder, control)) return false;
    const field = await this.holders.look(holder);
    return Boolean(field) && isRenewed(field!, holder, control, stay.isCertain);
  }

  private lose(ref: Ref): void {
    this.documents.forget(ref);
    // GTK 4 may never tell what has got the keyboard instead.
    if (this.field?.element.frameworkId === 'GTK' && sameRef(this.holder, ref)) this.onLeave(this.stay);
  }

  /**
   * Not every program says where the keyboard is when its window opens, and GTK 4 does not for a field that nobody has
   * looked at yet. The first change of text tells.
   */
  private async adoptIfFocused(event: AccessibilityEvent): Promise<void> {
    if (isBrowserToolkit(knownToolkitOf(event.source))) {
      // In the order in which the page told of its letters and of the entries of its lists.
      if (isLetter(event) || !this.holder) this.claims = this.claims.then(() => this.adoptIfTyped(event));
      return;
    }
    if (this.checking) return;
    this.checking = true;
    await this.adoptIfTyped(event);
    this.checking = false;
  }

  private async adoptIfTyped(event: AccessibilityEvent): Promise<void> {
    const { holder } = this;
    if (sameRef(holder, event.source)) return;
    const mayBeField = () => !this.holders.takesNoText(holder);
    const isInside = await hasKeyboardWithin(holder, event.source).catch(() => false);
    const isFocused =
      isInside || (await hasKeyboard(event, holder, mayBeField, this.activeWindow).catch(() => false));
    // The frame around a page is no other place than the field in it.
    if (isFocused && this.holder === holder) this.adopt(event.source, false, isInside);
  }

  /** `isTold` by the program itself, not found out by asking. */
  private adopt(ref: Ref, isTold: boolean, isRenewed = false): void {
    const isSheetAgain = this.sheet.is(ref);
    if (!isSheetAgain && this.direct?.takes(ref)) {
      // The editor may stay open when the entry ends.
      this.documents.note(ref);
      return;
    }
    if (this.direct?.isOpen) this.onLeave(this.stay);
    // It tells so twice, but its keys go on to the cell's editor all the same.
    if (isTold && sameRef(this.sheet.inputLine, ref)) return;
    if (isTold) this.sheet.inputLine = null;
    if (isSheetAgain) this.sheet.hasKeys = true;
    else this.sheet.leave(ref);
    if (sameRef(this.holder, ref)) {
      // It may have told that it had lost it.
      this.documents.note(ref);
      return;
    }
    if (isTold && this.holders.takesNoText(this.holder)) this.stay.press();
    if (this.holder) this.onLeave(this.stay, isRenewed);
    // The next one may come before this is read.
    if (!isRenewed) this.field = null;
    this.stay = this.stay.moveTo(ref, isTold);
    const inComboBox = this.enterComboBox(ref).catch(() => undefined);
    this.inComboBox = inComboBox;
    const look = this.fields.read(ref, isRenewed ? this.field : null).then(async (field) => {
      const inner = field ? undefined : await inComboBox;
      return inner ? (this.holders.look(inner) ?? this.fields.read(inner)) : field;
    });
    this.holders.note(ref, look);
    this.returnTo(this.documents.latest(), ref).catch(() => {});
    this.documents.note(ref);
    this.enterDate(ref).catch(() => {});
    this.finding = look.then(
      (field) => {
        if (this.holder !== ref) return;
        this.field = field;
        if (field) this.stay.locate(field.element.bounds);
        this.fields.refresh(() => this.field);
      },
      () => {},
    );
    this.focusMoved();
  }

  /** Some controls tell that they have the keyboard, while keys go on to the document that had it last. */
  private async returnTo(latest: Promise<Ref | undefined>, claimant: Ref): Promise<void> {
    const document = await latest;
    const takesText = async () => Boolean(await this.holders.look(claimant));
    const claim = document && (await claimOver(document, claimant, takesText));
    const isIdle = !claim || (claim === 'root pane' && this.sheet.is(document));
    if (isIdle || this.holder !== claimant) return;
    if (claim === 'pane') this.sheet.inputLine = claimant;
    this.adopt(document, false);
  }

  /** In a web page, the keyboard is in one of the parts of a date. */
  private async enterDate(ref: Ref): Promise<void> {
    if (!DATE_PARTS.includes(controlTypeOf(await roleOf(ref))) || !(await isBrowser(ref))) return;
    const window = await this.activeWindow();
    const placement = window && (await placementAround(ref, window));
    if (placement) this.date = (await dateFieldAround(ref, placement)) ?? this.date;
  }

  private async enterComboBox(ref: Ref): Promise<Ref | undefined> {
    const field = await fieldOfComboBox(ref);
    if (field && this.holder === ref) this.adopt(field, false, true);
    return field;
  }

  /** The keyboard can be in a field before its window counts as the active one. */
  private async windowOf(pid: number): Promise<DesktopWindow | null> {
    for (let look = 1; ; look++) {
      const window = await this.activeWindow();
      if (window?.pid === pid || look === WINDOW_LOOKS) return window;
      await setTimeout(LOOK_AGAIN_MS);
    }
  }
}
