import { setTimeout } from 'node:timers/promises';
import { FollowedText } from '../followedText';
import type { NativeElement } from '../types';
import type { DesktopWindow } from '../windows';
import { type AccessibilityEvent, ask, listen, processOf, type Ref, read } from './bus';
import { describeElement, frameOf } from './element';
import { hasState, ROLE, STATE } from './roles';
import { nameOf, statesOf, visibleControls } from './tree';

/** Longer texts are documents, not something a person types as one step. */
const LONGEST_FIELD = 20_000;

const WINDOW_LOOKS = 10;
const LOOK_AGAIN_MS = 20;

/** Stands in a text for each part that is a control of its own, such as a paragraph of a rich text. */
const PART = '\ufffc';

export interface Field {
  ref: Ref;
  element: NativeElement;
  /** Enter finishes a line, starts a new one in a page, and runs what was typed in a terminal. */
  kind: 'line' | 'page' | 'terminal';
  /** Null where it is never read: in password fields and long documents. */
  text: string | null;
  /** The text as it was when the field got the keyboard. */
  textAtFocus: string | null;
  /** Null where the text is not read, and in terminals, which write as much as the person. */
  followed: FollowedText | null;
}

const EVENTS = ['object:state-changed:focused', 'object:text-changed'];

const sameRef = (a: Ref | null, b: Ref) => a !== null && a[0] === b[0] && a[1] === b[1];

/** Knows the text field that has the keyboard, and keeps its text current while somebody types. */
export class FocusedField {
  private field: Field | null = null;
  /** What has the keyboard, be it a text field or not; null when that is not known. */
  private holder: Ref | null = null;
  private finding: Promise<void> = Promise.resolve();
  private focusMoved = () => {};
  private reading: Promise<void> | null = null;
  private readAgain = false;
  private checking = false;
  /** The text of the field, and of the one before it: its last changes may still be on their way. */
  private following: FollowedText[] = [];
  /** Whose text the next key changes. */
  private typedInto: FollowedText | null = null;
  private quit: (() => void) | null = null;
  private stopped = true;

  constructor(
    private readonly activeWindow: () => Promise<DesktopWindow | null>,
    /** The keyboard left a text field. */
    private readonly onLeave: () => void,
  ) {}

  async watch(): Promise<void> {
    this.stopped = false;
    const quit = await listen(EVENTS, (event) => this.hear(event));
    if (this.stopped) {
      quit();
      return;
    }
    this.quit = quit;
    const window = await this.activeWindow();
    const frame = window && (await frameOf(window));
    const [focused] = frame ? await visibleControls(frame.ref, { states: [STATE.focused] }, 1) : [];
    if (focused && !this.holder) this.adopt(focused);
  }

  stop(): void {
    this.stopped = true;
    this.quit?.();
    this.quit = null;
    this.field = null;
    this.holder = null;
    this.following = [];
  }

  /** A key was pressed that changes the text. */
  expect(key: 'letter' | 'eraser'): void {
    this.typedInto?.expect(key);
  }

  /** The field as far as it is known at this very moment; null when what has the keyboard takes no text. */
  get current(): Field | null {
    return this.field;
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
    this.holder = null;
    this.finding = new Promise((resolve) => {
      this.focusMoved = resolve;
    });
  }

  /** Finds out anew where the field stands: its window may have moved since it got the keyboard. */
  async locate(window: DesktopWindow): Promise<void> {
    const field = await this.found();
    const frame = field && (await frameOf(window));
    if (frame) field.element = await describeElement(field.ref, frame.placement);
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
    }
  }

  private hear(event: AccessibilityEvent): void {
    const { name, source, detail, value } = event;
    if (name === 'StateChanged') {
      if (detail === 'focused' && value === 1) this.adopt(source);
      return;
    }
    for (const followed of this.following) followed.hear(event);
    if (this.field && source[0] === this.field.ref[0]) {
      void this.refresh();
    } else if (!this.holder) {
      void this.adoptIfFocused(source);
    }
  }

  /** Not every program says where the keyboard is when its window opens; its first change of text tells. */
  private async adoptIfFocused(ref: Ref): Promise<void> {
    if (this.checking) return;
    this.checking = true;
    const states = await statesOf(ref).catch(() => null);
    this.checking = false;
    if (states && hasState(states, STATE.focused) && !this.holder) this.adopt(ref);
  }

  private adopt(ref: Ref): void {
    if (sameRef(this.holder, ref)) return;
    if (this.field) this.onLeave();
    this.field = null;
    this.typedInto = null;
    this.holder = ref;
    this.finding = this.describe(ref).then(
      (field) => {
        if (this.holder !== ref) return;
        this.field = field;
        void this.refresh();
      },
      () => {},
    );
    this.focusMoved();
  }

  /** The keyboard can be in a field before its window counts as the active one. */
  private async windowOf([program]: Ref): Promise<DesktopWindow | null> {
    const pid = await processOf(program);
    for (let look = 1; ; look++) {
      const window = await this.activeWindow();
      if (window?.pid === pid || look === WINDOW_LOOKS) return window;
      await setTimeout(LOOK_AGAIN_MS);
    }
  }

  private async describe(ref: Ref): Promise<Field | null> {
    const [states, role] = await Promise.all([statesOf(ref), ask<number>(ref, 'Accessible.GetRole')]);
    const isTerminal = role === ROLE.terminal;
    if (!isTerminal && !hasState(states, STATE.editable)) return null;
    // Before anything else, for the first letter may come at any moment.
    const text = role === ROLE.passwordText ? null : await textOf(ref).catch(() => null);
    const followed = text === null || isTerminal ? null : new FollowedText(ref, text);
    if (followed) this.following = [...this.following.slice(-1), followed];
    if (this.holder === ref) this.typedInto = followed;
    const window = await this.windowOf(ref);
    const frame = window && (await frameOf(window));
    if (!frame) return null;
    const element = await describeElement(ref, frame.placement);
    const kind = isTerminal ? 'terminal' : hasState(states, STATE.multiLine) ? 'page' : 'line';
    return { ref, element, kind, text, textAtFocus: text, followed };
  }
}

export async function textOf(ref: Ref): Promise<string | null> {
  if ((await read<number>(ref, 'Text.CharacterCount')) > LONGEST_FIELD) return null;
  const text = await ask<string>(ref, 'Text.GetText', 'ii', 0, -1);
  if (!text.includes(PART)) return text;
  const parts = await visibleControls(ref, { roles: [ROLE.static] });
  return (await Promise.all(parts.map(nameOf))).join('\n');
}
