import type { NativeElement } from '../types';
import type { DesktopWindow } from '../windows';
import { type AccessibilityEvent, ask, listen, type Ref, read } from './bus';
import { describeElement, frameOf } from './element';
import { hasState, ROLE, STATE } from './roles';
import { statesOf, visibleControls } from './tree';

/** Longer texts are documents, not something a person types as one step. */
const LONGEST_FIELD = 20_000;

export interface Field {
  ref: Ref;
  element: NativeElement;
  /** Enter finishes a line, starts a new one in a page, and runs what was typed in a terminal. */
  kind: 'line' | 'page' | 'terminal';
  /** Null where it is never read: in password fields and long documents. */
  text: string | null;
}

const sameRef = (a: Ref, b: Ref) => a[0] === b[0] && a[1] === b[1];

/** Knows the text field that has the keyboard, and keeps its text current while somebody types. */
export class FocusedField {
  private field: Field | null = null;
  private finding: Promise<void> = Promise.resolve();
  private searches = 0;
  private reading: Promise<void> | null = null;
  private readAgain = false;
  private quit: (() => void) | null = null;

  constructor(
    private readonly activeWindow: () => Promise<DesktopWindow | null>,
    /** The keyboard went elsewhere. */
    private readonly onLeave: () => void,
  ) {}

  async watch(): Promise<void> {
    this.quit = await listen(['object:state-changed:focused', 'object:text-changed'], (event) =>
      this.hear(event),
    );
    const window = await this.activeWindow();
    const frame = window && (await frameOf(window));
    const [focused] = frame ? await visibleControls(frame.ref, { states: [STATE.focused] }, 1) : [];
    if (focused && this.searches === 0) this.adopt(focused);
  }

  stop(): void {
    this.quit?.();
    this.quit = null;
    this.searches++;
    this.field = null;
  }

  /** The field as far as it is known at this very moment; null when what has the keyboard takes no text. */
  get current(): Field | null {
    return this.field;
  }

  /** The field once the search that is under way has ended. */
  async found(): Promise<Field | null> {
    await this.finding;
    return this.field;
  }

  /** Reads the text anew; many calls in a row cost no more than two readings. */
  refresh(): Promise<void> {
    if (this.reading) {
      this.readAgain = true;
      return this.reading;
    }
    this.reading = this.readText().finally(() => {
      this.reading = null;
    });
    return this.reading;
  }

  private async readText(): Promise<void> {
    do {
      this.readAgain = false;
      const field = this.field;
      if (!field || field.element.isPassword) return;
      const text = await textOf(field.ref).catch(() => field.text);
      field.text = text;
    } while (this.readAgain);
  }

  private hear({ name, source, detail, value }: AccessibilityEvent): void {
    if (name === 'StateChanged') {
      if (detail === 'focused' && value === 1) this.adopt(source);
    } else if (this.field && source[0] === this.field.ref[0]) {
      void this.refresh();
    }
  }

  private adopt(ref: Ref): void {
    if (this.field && sameRef(this.field.ref, ref)) return;
    this.onLeave();
    this.field = null;
    const search = ++this.searches;
    this.finding = this.describe(ref).then(
      (field) => {
        if (search === this.searches) this.field = field;
      },
      () => {},
    );
  }

  private async describe(ref: Ref): Promise<Field | null> {
    const [states, role, window] = await Promise.all([
      statesOf(ref),
      ask<number>(ref, 'Accessible.GetRole'),
      this.activeWindow(),
    ]);
    const isTerminal = role === ROLE.terminal;
    if (!window || !(isTerminal || hasState(states, STATE.editable))) return null;
    const frame = await frameOf(window);
    if (!frame) return null;
    const element = await describeElement(ref, frame.placement);
    const kind = isTerminal ? 'terminal' : hasState(states, STATE.multiLine) ? 'page' : 'line';
    return { ref, element, kind, text: element.isPassword ? null : await textOf(ref).catch(() => null) };
  }
}

export async function textOf(ref: Ref): Promise<string | null> {
  if ((await read<number>(ref, 'Text.CharacterCount')) > LONGEST_FIELD) return null;
  return ask<string>(ref, 'Text.GetText', 'ii', 0, -1);
}
