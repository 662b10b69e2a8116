import { setTimeout } from 'node:timers/promises';
import type { DesktopWindow } from '../screen/windows';
import type { NativeElement } from '../types';
import { FollowedText } from '../typing/followedText';
import { type AccessibilityEvent, processOf, type Ref } from './bus';
import { describeElement, placementAround } from './element';
import type { Field } from './field';
import { textOf } from './fieldText';
import { lookForDots } from './hiddenText';
import { isEditable } from './keyboardFocus';
import { isNextBox } from './renewedField';
import { hasState, ROLE, STATE } from './roles';
import { isShape } from './shapeEntry';
import type { SheetInUse } from './sheetInUse';
import { attributesOf, isBrowser, isGtk4, isPasswordField, roleOf, sameRef, statesOf } from './tree';

const EARLY_LOOKS = 20;
const LOOK_AGAIN_MS = 20;
const MOST_READINGS = 10;

/** Finds out about controls that have got the keyboard, and follows what is written into them. */
export class FieldReader {
  /** The text of the field, and of the one before it: its last changes may still be on their way. */
  private following: { ref: Ref; text: FollowedText }[] = [];

  /** The fields whose text is being read, and whether it has changed meanwhile. */
  private readonly unread = new Map<Ref, boolean>();
  private refreshing: Promise<void> | null = null;
  private refreshAgain = false;

  constructor(
    private readonly sheet: SheetInUse,
    private readonly windowOf: (pid: number) => Promise<DesktopWindow | null>,
  ) {}

  clear(): void {
    this.following = [];
  }

  /** A key was pressed that changes the text of what has the keyboard. */
  expect(holder: Ref | null, key: 'letter' | 'eraser'): void {
    this.following.findLast(({ ref }) => ref === holder)?.text.expect(key);
  }

  hear(event: AccessibilityEvent): void {
    for (const ref of this.unread.keys()) if (sameRef(ref, event.source)) this.unread.set(ref, true);
    for (const { text } of this.following) text.hear(event);
  }

  /** Null for a control that takes no text. `former` is the field that this one goes on with. */
  async read(ref: Ref, former: Field | null = null): Promise<Field | null> {
    const [states, role, isPassword, gtk4] = await onceThere(() =>
      Promise.all([statesOf(ref), roleOf(ref), isPasswordField(ref), isGtk4(ref)]),
    );
    // Chromium still answers for what a page has taken away.
    if (role === ROLE.invalid) throw new Error('The field is gone');
    await this.sheet.note(ref, role);
    const isTerminal = role === ROLE.terminal;
    if (!isTerminal && !(await isEditable(ref, role, states))) return null;
    if (await isShape(ref, role, states)) return null;
    // Before anything else, for the first letter may come at any moment.
    const text = isPassword ? null : await this.textAtRest(ref).catch(() => null);
    const tellsEarly = gtk4 && hasState(states, STATE.multiLine);
    const followed = text === null || isTerminal ? null : new FollowedText(ref, text, tellsEarly);
    if (followed) this.following = [...this.following.slice(-1), { ref, text: followed }];
    const pid = await processOf(ref[0]);
    const window = await this.windowOf(pid);
    const placement = window && (await placementAround(ref, window));
    if (!placement) throw new Error('The window of the field is gone');
    const cell = await this.sheet.cellIn(ref, placement);
    const element = cell ?? (await describeElement(ref, placement));
    const isPage = !cell && (hasState(states, STATE.multiLine) || (await isRichText(ref)));
    return {
      ref,
      pid,
      windowHandle: window.handle,
      element: former ? knownBefore(element, former.element) : element,
      placement,
      kind: isTerminal ? 'terminal' : isPage ? 'page' : 'line',
      text,
      textAtFocus: text,
      followed,
      previous: former && isNextBox(former.element.bounds, element.bounds) ? former : null,
    };
  }

  /** A change that is told while the text is on its way may be in it or not. */
  private async textAtRest(ref: Ref): Promise<string | null> {
    try {
      for (let reading = 1; ; reading++) {
        this.unread.set(ref, false);
        const text = await textOf(ref);
        if (!this.unread.get(ref) || reading === MOST_READINGS) return text;
      }
    } finally {
      this.unread.delete(ref);
    }
  }

  /** Its text has changed. Many changes in a row cost no more than two readings. */
  refresh(current: () => Field | null): void {
    this.refreshAgain = true;
    this.refreshing ??= this.readChanges(current).finally(() => {
      this.refreshing = null;
    });
  }

  private async readChanges(current: () => Field | null): Promise<void> {
    while (this.refreshAgain) {
      this.refreshAgain = false;
      const field = current();
      if (!field || field.element.isPassword) return;
      field.text = await textOf(field.ref).catch(() => field.text);
      if (field.text && !this.refreshAgain) field.followed?.correct(field.text);
      void lookForDots(field);
    }
  }

  /** Finds out anew where the field stands. */
  async locate(field: Field, window: DesktopWindow): Promise<void> {
    const placement = await placementAround(field.ref, window);
    if (!placement) return;
    const found =
      (await this.sheet.cellIn(field.ref, placement)) ?? (await describeElement(field.ref, placement));
    field.element = knownBefore(found, field.element);
    field.placement = placement;
  }
}

/** By the time somebody asks, a page may have built the field anew, or taken away the hint that named it. */
function knownBefore(found: NativeElement, before: NativeElement): NativeElement {
  if (found.bounds.width === 0) return before;
  const { name, label, isPassword } = found.label ? found : before;
  return { ...found, name, label, isPassword: isPassword || found.isPassword };
}

/** Web pages make editors out of their parts, and often do not say that they have several lines. */
async function isRichText(ref: Ref): Promise<boolean> {
  const { tag = 'input' } = await attributesOf(ref);
  return tag !== 'input' && isBrowser(ref);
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
