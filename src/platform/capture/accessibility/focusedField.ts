import { setTimeout } from 'node:timers/promises';
import type { PhysicalPoint } from '../../types';
import { FollowedText } from '../followedText';
import { KeyboardStay } from '../keyboardStay';
import { holds } from '../rects';
import type { NativeElement } from '../types';
import type { DesktopWindow } from '../windows';
import { within } from '../within';
import { type AccessibilityEvent, ask, listen, processOf, type Ref, read } from './bus';
import { CellEntry, editedCell } from './cellEntry';
import type { DirectEntry } from './directEntry';
import { describeElement, frameOf, placementAround } from './element';
import { lookForDots } from './hiddenText';
import { mainDocumentOf } from './mainDocument';
import { CHILD } from './names';
import type { Placement } from './placement';
import { controlTypeOf, hasState, ROLE, STATE, type States } from './roles';
import { type Drawing, drawingAt, isShape, ShapeEntry } from './shapeEntry';
import { isSheet } from './sheet';
import {
  childrenOf,
  isBrowserToolkit,
  isGtk4,
  isLibreOffice,
  isPasswordField,
  knownToolkitOf,
  nameOf,
  roleOf,
  statesOf,
  toolkitOf,
} from './tree';
import { visibleControls } from './visibleControls';
import { textOfParts } from './webText';

/** Longer texts are documents, not something a person types as one step. */
const LONGEST_FIELD = 20_000;
const MOST_READINGS = 5;

/** How long to wait for proof of what a program did with its keys. */
const PATIENCE_MS = 500;
/** Finding a field's caption takes many calls, which a busy program answers slowly. */
const DESCRIBING_MS = 1500;
const DOCUMENT_MS = 500;
const WINDOW_LOOKS = 10;
const EARLY_LOOKS = 20;
const LOOK_AGAIN_MS = 20;
const AFTER_CLICK_MS = 100;

export interface Field {
  ref: Ref;
  /** Of its program. */
  pid: number;
  windowHandle: number;
  element: NativeElement;
  /** Enter finishes a line, starts a new one in a page, and runs what was typed in a terminal. */
  kind: 'line' | 'page' | 'terminal';
  /** Whether a cell of LibreOffice is edited in it. */
  isCell: boolean;
  /** Null where it is never read: in password fields and long documents. */
  text: string | null;
  /** The text as it was when the field got the keyboard. */
  textAtFocus: string | null;
  /** Null where the text is not read, and in terminals, which write as much as the person. */
  followed: FollowedText | null;
}

type Target = Field | null | 'unknown';

interface Typed {
  /** Whether the field was known when the first key was pressed. */
  wasKnown: boolean;
  /** Of the program whose window was in use. */
  pid: number;
}

const QT_ENTRIES = ['DataItem', 'ListItem', 'TreeItem'];

const EVENTS = ['object:state-changed:focused', 'object:text-changed'];

/** Stays in which letters may still show. */
const MOST_STAYS = 5;
const MOST_DOCUMENTS = 3;

const sameRef = (a: Ref | null, b: Ref) => a !== null && a[0] === b[0] && a[1] === b[1];

/** Knows the text field that has the keyboard, and keeps its text current while somebody types. */
export class FocusedField {
  private field: Field | null = null;
  /** Its holder may be a text field or not. */
  private latestStay = new KeyboardStay();
  private recentStays: KeyboardStay[] = [];
  /** What was found out about each holder; null for one that takes no text. */
  private readonly looks = new WeakMap<Ref, Promise<Field | null>>();
  /** The paragraphs and sheets that have told of the keyboard and not yet that they have lost it, the last one at the end. */
  private documents: Promise<readonly Ref[]> = Promise.resolve([]);
  private finding: Promise<void> = Promise.resolve();
  private focusMoved = () => {};
  private reading: Promise<void> | null = null;
  private readAgain = false;
  private checking = false;
  private claims: Promise<void> = Promise.resolve();
  /** The text of the field, and of the one before it: its last changes may still be on their way. */
  private following: FollowedText[] = [];
  /** Whose text the next key changes. */
  private typedInto: FollowedText | null = null;
  /** The spreadsheet that had the keyboard last. */
  private sheet: { ref: Ref; placement: Promise<Placement | undefined> } | null = null;
  /** Whether it still gets the keys. */
  private isInSheet = false;
  /** A pane whose keys go on to the document: the line above the sheet, while a cell is edited. */
  private inputLine: Ref | null = null;
  /** What was clicked last, when it is a drawing: its selected shape gets what no field does. */
  private drawing: Drawing | null = null;
  private lastClick: PhysicalPoint | null = null;
  /** The entry in progress, when it goes straight into a cell or a shape. */
  direct: DirectEntry | null = null;
  private quit: (() => void) | null = null;
  private stopped = true;

  constructor(
    private readonly activeWindow: () => Promise<DesktopWindow | null>,
    /** The keyboard left what had it in this stay. */
    private readonly onLeave: (stay: KeyboardStay) => void,
  ) {}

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
    this.following = [];
    this.documents = Promise.resolve([]);
    this.isInSheet = false;
    this.direct = null;
  }

  /** A key was pressed that changes the text. */
  expect(key: 'letter' | 'eraser' | 'paste'): void {
    if (key === 'letter') this.direct ??= this.directEntry();
    this.direct?.key();
    this.typedInto?.expect(key === 'eraser' ? 'eraser' : 'letter');
    if (key !== 'eraser') this.stay.type(key === 'letter');
  }

  private directEntry(): DirectEntry | null {
    if (this.sheet && this.isInSheet) return new CellEntry(this.sheet.ref, this.sheet.placement);
    // The field that had the keyboard before may not tell that it has lost it.
    const isInField = this.field !== null && this.stay.isCertain;
    return this.drawing && !isInField ? new ShapeEntry(this.drawing) : null;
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
    this.field = null;
    this.typedInto = null;
    this.stay = this.stay.mayMove(null);
    this.finding = new Promise((resolve) => {
      this.focusMoved = resolve;
    });
  }

  /** A click, or a key that moves the keyboard on only in some programs. */
  mayMove(click?: PhysicalPoint): void {
    const { field } = this;
    this.direct?.settle();
    if (click) this.noteDrawing(click).catch(() => {});
    if (click && field && this.stay.isCertain && holds(field.element.bounds, click)) return;
    this.stay = this.stay.mayMove(this.holder, click);
    if (field) this.stay.locate(field.element.bounds);
  }

  private async noteDrawing(click: PhysicalPoint): Promise<void> {
    this.drawing = null;
    this.lastClick = click;
    // The click itself comes first, and may bring its window to the front.
    await setTimeout(AFTER_CLICK_MS);
    const window = this.lastClick === click ? await this.activeWindow() : null;
    const drawing = window && (await drawingAt(window, click));
    if (this.lastClick === click) this.drawing = drawing;
  }

  /**
   * Where everything went that was typed into a window from one stay to another. Without proof that is unknown, but for
   * a password field that may have got some of it. Null when it went to something that takes no text.
   */
  async target(first: KeyboardStay, last: KeyboardStay, { wasKnown, pid }: Typed): Promise<Target> {
    for (const start = Date.now(); Date.now() - start < PATIENCE_MS; await setTimeout(LOOK_AGAIN_MS)) {
      for (let stay: KeyboardStay | null = last; stay?.continues(first); stay = stay.next) {
        if (stay.accountsFor(first)) return this.fieldOf(stay);
        if (!stay.owns(first)) continue;
        const field = await this.fieldOf(stay);
        if (field === null || (field !== 'unknown' && wasKnown && field.pid === pid)) return field;
      }
    }
    for (let stay: KeyboardStay | null = first; stay?.continues(first); stay = stay.next) {
      const field = await this.fieldOf(stay);
      if (field !== 'unknown' && field?.element.isPassword) return field;
    }
    return 'unknown';
  }

  private async fieldOf({ holder }: KeyboardStay): Promise<Target> {
    const look = holder && this.looks.get(holder);
    return look ? within(DESCRIBING_MS, look, 'unknown' as const).catch(() => 'unknown' as const) : 'unknown';
  }

  /** Finds out anew where the field stands: its window may have moved since it got the keyboard. */
  async locate(window: DesktopWindow): Promise<void> {
    const field = await this.found();
    const placement = field && (await placementAround(field.ref, window));
    if (placement) field.element = (await this.elementOf(field.ref, placement)).element;
  }

  /** Many changes in a row cost no more than two readings. */
  private async refresh(): Promise<void> {
    this.readAgain = true;
    this.reading ??= this.readText().finally(() => {
      this.reading = null;
    });
    await this.reading;
  }

  private async readText(): Promise<void> {
    while (this.readAgain) {
      this.readAgain = false;
      const { field } = this;
      if (!field || field.element.isPassword) return;
      field.text = await textOf(field.ref).catch(() => field.text);
      void lookForDots(field);
    }
  }

  private hear(event: AccessibilityEvent): void {
    const { name, source, detail, value, content } = event;
    if (name === 'StateChanged') {
      if (detail === 'focused' && value === 1) this.claim(source);
      else if (detail === 'focused') this.lose(source);
      return;
    }
    // GTK 4 tells of all kinds of changes, such as a moved caret, whoever listens.
    if (name !== 'TextChanged') return;
    if (detail.startsWith('insert')) {
      const stay = this.recentStays.findLast(({ holder }) => sameRef(holder, source)) ?? this.stay;
      stay.hear(source, Array.from(String(content).replace(/[\n\t]/g, '')).length);
    }
    for (const followed of this.following) followed.hear(event);
    if (this.field && source[0] === this.field.ref[0]) void this.refresh();
    if (!sameRef(this.holder, source)) void this.adoptIfFocused(event);
  }

  /**
   * Web pages mark the entry of a list that Enter would choose, which browsers tell like a move of the keyboard. So does
   * Qt with the current row of any list, but names the list itself first where the keyboard is in it. What is typed goes
   * on to the text field.
   */
  private claim(ref: Ref): void {
    const isAnother = () => this.holder?.[0] !== ref[0];
    const toolkit = knownToolkitOf(ref);
    const entries = toolkit === 'Qt' ? QT_ENTRIES : isBrowserToolkit(toolkit) ? ['ListItem'] : [];
    if (isAnother() || entries.length === 0) {
      this.adopt(ref, true);
      return;
    }
    this.claims = this.claims.then(async () => {
      const isEntry = entries.includes(controlTypeOf(await roleOf(ref).catch(() => 0)));
      const field = isEntry && this.holder ? this.looks.get(this.holder) : undefined;
      if ((await field?.catch(() => null)) || isAnother()) return;
      this.adopt(ref, true);
    });
  }

  private lose(ref: Ref): void {
    this.documents = this.documents.then((documents) => documents.filter((one) => !sameRef(one, ref)));
    // GTK 4 may never tell what has got the keyboard instead.
    if (this.field?.element.frameworkId === 'GTK' && sameRef(this.holder, ref)) this.onLeave(this.stay);
  }

  /**
   * Not every program says where the keyboard is when its window opens, and GTK 4 does not for a field that nobody has
   * looked at yet. The first change of text tells.
   */
  private async adoptIfFocused(event: AccessibilityEvent): Promise<void> {
    const { holder } = this;
    if (this.checking) return;
    this.checking = true;
    const isFocused = await this.hasKeyboard(event, holder).catch(() => false);
    this.checking = false;
    if (isFocused && this.holder === holder) this.adopt(event.source, false);
  }

  private async hasKeyboard(
    { source, detail, length }: AccessibilityEvent,
    holder: Ref | null,
  ): Promise<boolean> {
    if (!(await isGtk4(source))) return !holder && hasState(await statesOf(source), STATE.focused);
    const [states, pid, window] = await Promise.all([
      statesOf(source),
      processOf(source[0]),
      this.activeWindow(),
    ]);
    if (window?.pid !== pid) return false;
    if (hasState(states, STATE.focused)) return true;
    // Fields that a program builds itself never count as focused, but they get their text letter by letter.
    const isLetter = detail.startsWith('insert') && length === 1 && hasState(states, STATE.editable);
    if (!isLetter || hasState(states, STATE.multiLine)) return false;
    return holder?.[0] !== source[0] || !this.field || !hasState(await statesOf(holder), STATE.focused);
  }

  /** `isTold` by the program itself, not found out by asking. */
  private adopt(ref: Ref, isTold: boolean): void {
    const isSheetAgain = this.sheet !== null && sameRef(this.sheet.ref, ref);
    if (!isSheetAgain && this.direct?.takes(ref)) {
      // The editor may stay open when the entry ends.
      this.noteDocument(ref);
      return;
    }
    if (this.direct?.isOpen) this.onLeave(this.stay);
    // It tells so twice, but its keys go on to the cell's editor all the same.
    if (isTold && sameRef(this.inputLine, ref)) return;
    if (isTold) this.inputLine = null;
    this.isInSheet = isSheetAgain;
    if (sameRef(this.holder, ref)) {
      // It may have told that it had lost it.
      this.noteDocument(ref);
      return;
    }
    if (this.holder) this.onLeave(this.stay);
    this.field = null;
    this.typedInto = null;
    this.stay = this.stay.moveTo(ref, isTold);
    const look = this.describe(ref);
    this.looks.set(ref, look);
    this.returnTo(this.documents, ref).catch(() => {});
    this.noteDocument(ref);
    this.enterComboBox(ref).catch(() => {});
    this.finding = look.then(
      (field) => {
        if (this.holder !== ref) return;
        this.field = field;
        if (field) this.stay.locate(field.element.bounds);
        void this.refresh();
      },
      () => {},
    );
    this.focusMoved();
  }

  private noteDocument(ref: Ref): void {
    const { documents } = this;
    this.documents = isDocument(ref).then(
      async (isOne) => {
        const others = (await documents).filter((one) => !sameRef(one, ref));
        return isOne ? [...others.slice(1 - MOST_DOCUMENTS), ref] : documents;
      },
      () => documents,
    );
  }

  /**
   * LibreOffice's toolbar buttons tell that they have the keyboard, and after a menu its root pane does, but keys go on
   * to the document. So do the panes around a comment, and Calc's input line, whose keys go to the cell's editor.
   */
  private async returnTo(noted: Promise<readonly Ref[]>, claimant: Ref): Promise<void> {
    const documents = await noted;
    const isThere = await Promise.all(documents.map(isAlive));
    const ref = documents[isThere.lastIndexOf(true)];
    if (ref?.[0] !== claimant[0] || !(await isLibreOffice(ref))) return;
    const role = await roleOf(claimant);
    // Selected shapes and the frames around cells can be edited, and keep it.
    const isPane =
      role === ROLE.panel &&
      !(await this.looks.get(claimant)) &&
      !hasState(await statesOf(claimant), STATE.editable);
    const isClaim = isPane || controlTypeOf(role) === 'Button';
    const isToReturn = role === ROLE.rootPane ? !sameRef(this.sheet?.ref ?? null, ref) : isClaim;
    if (!isToReturn || this.holder !== claimant) return;
    if (isPane) this.inputLine = claimant;
    this.adopt(ref, false);
  }

  /** Qt tells that a combo box has the keyboard, while its text field gets the keys. */
  private async enterComboBox(ref: Ref): Promise<void> {
    if ((await toolkitOf(ref)) !== 'Qt' || controlTypeOf(await roleOf(ref)) !== 'ComboBox') return;
    const field = await focusedFieldIn(ref);
    if (field && this.holder === ref) this.adopt(field, false);
  }

  /** The keyboard can be in a field before its window counts as the active one. */
  private async windowOf(pid: number): Promise<DesktopWindow | null> {
    for (let look = 1; ; look++) {
      const window = await this.activeWindow();
      if (window?.pid === pid || look === WINDOW_LOOKS) return window;
      await setTimeout(LOOK_AGAIN_MS);
    }
  }

  private async noteSheet(ref: Ref, role: number): Promise<void> {
    const isPane = role === ROLE.rootPane;
    if (!isPane && (role !== ROLE.table || !(await isSheet(ref)))) return;
    if (isPane) await this.enterSheet(ref);
    // Of a window that has just opened, Calc tells the root pane alone.
    const sheet = isPane ? await sheetIn(ref) : ref;
    const frame = processOf(ref[0])
      .then((pid) => this.windowOf(pid))
      .then((window) => window && frameOf(window));
    this.sheet = sheet && {
      ref: sheet,
      placement: frame.then(
        (found) => found?.placement,
        () => undefined,
      ),
    };
    await this.enterSheet(ref);
  }

  /** When its window is activated, Calc tells of the sheet and then of the root pane, but keys go to the sheet. */
  private async enterSheet(ref: Ref): Promise<void> {
    const isNear = this.holder && this.sheet?.ref[0] === this.holder[0];
    if (isNear && (this.holder === ref || (await roleOf(this.holder!)) === ROLE.rootPane))
      this.isInSheet = true;
  }

  private async elementOf(ref: Ref, placement: Placement): Promise<Pick<Field, 'element' | 'isCell'>> {
    const { sheet, inputLine } = this;
    const cell = sheet?.ref[0] === ref[0] && (await editedCell(ref, sheet.ref, placement).catch(() => null));
    if (!cell) return { element: await describeElement(ref, placement), isCell: false };
    if (!inputLine) return { element: cell, isCell: true };
    const { name, bounds } = await describeElement(inputLine, placement);
    return { element: { ...cell, name, label: name, bounds }, isCell: true };
  }

  private async describe(ref: Ref): Promise<Field | null> {
    const [states, role, isPassword, gtk4] = await onceThere(() =>
      Promise.all([statesOf(ref), roleOf(ref), isPasswordField(ref), isGtk4(ref)]),
    );
    await this.noteSheet(ref, role);
    const isTerminal = role === ROLE.terminal;
    if (!isTerminal && !(await isEditable(ref, role, states))) return null;
    if (await isShape(ref, role, states)) return null;
    // Before anything else, for the first letter may come at any moment.
    const text = isPassword ? null : await textOf(ref).catch(() => null);
    const tellsEarly = gtk4 && hasState(states, STATE.multiLine);
    const followed = text === null || isTerminal ? null : new FollowedText(ref, text, tellsEarly);
    if (followed) this.following = [...this.following.slice(-1), followed];
    if (this.holder === ref) this.typedInto = followed;
    const pid = await processOf(ref[0]);
    const window = await this.windowOf(pid);
    const placement = window && (await placementAround(ref, window));
    if (!placement) throw new Error('The window of the field is gone');
    const { element, isCell } = await this.elementOf(ref, placement);
    const isPage = hasState(states, STATE.multiLine) && !isCell;
    const kind = isTerminal ? 'terminal' : isPage ? 'page' : 'line';
    return {
      ref,
      pid,
      windowHandle: window.handle,
      element,
      isCell,
      kind,
      text,
      textAtFocus: text,
      followed,
    };
  }
}

/** A paragraph or a sheet, as far as a quick look tells. */
async function isDocument(ref: Ref): Promise<boolean> {
  const [states, role] = await Promise.all([statesOf(ref), roleOf(ref)]);
  if (role === ROLE.table) return isSheet(ref);
  return role !== ROLE.panel && hasState(states, STATE.editable) && hasState(states, STATE.multiLine);
}

/** The editor of a cell may go without a word. */
const isAlive = async (document: Ref) =>
  hasState(await statesOf(document).catch(() => [0, 0]), STATE.focusable);

/** The one that a window shows. */
async function sheetIn(rootPane: Ref): Promise<Ref | null> {
  const document = await mainDocumentOf(rootPane, DOCUMENT_MS);
  const isTable = document !== null && (await roleOf(document)) === ROLE.spreadsheet;
  return (isTable && (await childrenOf(document))[0]) || null;
}

/** GTK 4 tells of the first field in a window a moment before it answers questions about it. */
async function onceThere<T>(ask: () => Promise<T>): Promise<T> {
  for (let look = 1; look < EARLY_LOOKS; look++) {
    try {
      return await ask();
    } catch {
      await setTimeout(LOOK_AGAIN_MS);
    }
  }
  return ask();
}

/** Qt does not say so of its spin boxes. */
async function isEditable(ref: Ref, role: number, states: States): Promise<boolean> {
  return hasState(states, STATE.editable) || (role === ROLE.spinButton && (await toolkitOf(ref)) === 'Qt');
}

/** The control that has the keyboard, as the program says when it is asked; undefined where it says nothing. */
async function focusedIn(window: DesktopWindow): Promise<Ref | null | undefined> {
  const frame = await frameOf(window);
  if (!frame) return undefined;
  const [focused] = await visibleControls(frame.ref, { states: [STATE.focused], limit: 1 });
  if (!focused) return null;
  // LibreOffice marks the panes around a document as focused too.
  const role = await roleOf(focused);
  const isPane = role === ROLE.rootPane || role === ROLE.panel;
  if (isPane) return (await focusedFieldIn(focused)) ?? focused;
  // So does Qt with the chosen tab of every tab bar.
  return ((await toolkitOf(focused)) === 'Qt' && (await focusedFieldIn(frame.ref))) || focused;
}

async function focusedFieldIn(ref: Ref): Promise<Ref | undefined> {
  const [field] = await visibleControls(ref, { states: [STATE.focused, STATE.editable], limit: 1 });
  return field;
}

/** Whether a program says that just now its keys go to something that takes no text. */
export async function takesNoText(window: DesktopWindow): Promise<boolean> {
  const focused = await focusedIn(window);
  if (!focused) return focused === null;
  return !(await isEditable(focused, await roleOf(focused), await statesOf(focused)));
}

export async function textOf(ref: Ref, readings = MOST_READINGS): Promise<string | null> {
  const length = await read<number>(ref, 'Text.CharacterCount');
  if (length > LONGEST_FIELD) return null;
  const gtk4 = await isGtk4(ref);
  const text = await ask<string>(ref, 'Text.GetText', 'ii', 0, gtk4 ? length : -1);
  // Letters that came between the two questions would be missing. A terminal may never come to rest.
  const isLast = !gtk4 || readings === 1 || (await read<number>(ref, 'Text.CharacterCount')) === length;
  if (!isLast) return textOf(ref, readings - 1);
  if (!text.includes(CHILD)) return text;
  if ((await toolkitOf(ref)) === 'Gecko') return textOfParts(ref, text);
  const parts = await visibleControls(ref, { roles: [ROLE.static] });
  return (await Promise.all(parts.map(nameOf))).join('\n');
}
