import { setTimeout } from 'node:timers/promises';
import type { AccessibilityEvent, Ref } from '../accessibility/bus';
import { CHILD } from '../accessibility/names';
import { ChangingText } from './changingText';
import type { Part } from './typedText';

/** Programs answer keys late on a busy machine. One that takes fewer letters than were typed is not waited for. */
const PATIENCE_MS = 500;
/** A key is never heard this long after its letter. */
export const KEY_LAG_MS = 300;
const QUIET_MS = 40;
const LOOK_AGAIN_MS = 10;

/**
 * The text of a field, kept current by what its program tells of each change. The program may close the window in
 * answer to the last key, and half of a secret is not recognised as one.
 */
export class FollowedText {
  private letters: ChangingText;
  /** A field whose text was sent off is empty right after. */
  private beforeClearing: ChangingText | null = null;
  private lastKey: 'letter' | 'eraser' = 'letter';
  private isAnswered = false;
  private written = 0;
  private shown = 0;
  private changedAt = 0;
  /** How many letters had been written when the program last told of a change. */
  private answered = 0;
  /** The same when letters began to go over a selected text, and how many were taken back since. */
  private typedOver: number | null = null;
  /** Rich texts consist of others, which tell of their own changes. */
  private hasParts = false;

  constructor(
    private readonly field: Ref,
    text: string,
    /** GTK 4's text view puts each insertion earlier than it is, by its length. */
    private readonly tellsEarly = false,
  ) {
    this.letters = new ChangingText(Array.from(text));
  }

  /** Somebody begins to type: what has changed so far is not theirs. */
  begin(): void {
    this.letters = new ChangingText(Array.from(this.letters.text));
  }

  expect(key: 'letter' | 'eraser'): void {
    // Buttons and the program's answers write too. What showed long before this key was not its letter.
    if (Date.now() - this.changedAt > KEY_LAG_MS) this.shown = Math.min(this.shown, this.written);
    this.lastKey = key;
    this.isAnswered = false;
    if (this.letters.length > 0) this.beforeClearing = null;
    if (key === 'letter') this.written++;
  }

  hear({ source, detail, value: at, length, content }: AccessibilityEvent): void {
    if (source[0] !== this.field[0] || source[1] !== this.field[1]) return;
    this.changedAt = Date.now();
    this.hasParts ||= String(content).includes(CHILD);
    if (detail.startsWith('insert')) {
      const added = Array.from(String(content));
      // With every letter shown, this is the program's answer to what was sent off.
      this.isAnswered ||= this.beforeClearing !== null && this.shown === this.written;
      if (!this.isAnswered) this.beforeClearing = null;
      this.shown += added.length;
      this.letters = this.letters.replace(this.tellsEarly ? at + added.length : at, 0, added);
    } else {
      const before = this.letters;
      // GTK 4 says -1 for all up to the end.
      this.letters = before.replace(at, length < 0 ? Infinity : length, []);
      if (this.lastKey === 'letter') this.typedOver ??= this.answered;
      else if (this.typedOver !== null) this.typedOver += before.length - this.letters.length;
      this.beforeClearing = this.letters.length === 0 ? (this.beforeClearing ?? before) : null;
    }
    this.answered = this.written;
  }

  /** Letters that are the same as in the selected text before are told neither as deleted nor as new. */
  private get showsAll(): boolean {
    return (
      this.shown >= this.written ||
      (this.typedOver !== null && this.letters.length === this.written - this.typedOver)
    );
  }

  /** The program has emptied the field since the last letter, and may have put its answer there. */
  get wasSentOff(): boolean {
    return this.lastKey === 'letter' && this.beforeClearing !== null;
  }

  /** Some letters have shown, but not yet all that were typed. */
  get isBehind(): boolean {
    return this.shown > 0 && !this.showsAll && !this.hasParts;
  }

  /** GTK tells letters as new that a full field refuses. */
  correct(text: string): void {
    if (!this.hasParts && this.letters.length > 0) this.letters = this.letters.correct(text);
  }

  /**
   * The text once all letters have shown. Of a program that does not tell of every letter `otherwise` is known;
   * null where the text is known in part only.
   */
  async complete(otherwise: string | null): Promise<string | null> {
    const start = Date.now();
    for (; Date.now() - Math.max(start, this.changedAt) < PATIENCE_MS; await setTimeout(LOOK_AGAIN_MS)) {
      if (this.hasParts) return otherwise;
      if (this.showsAll && Date.now() - this.changedAt >= QUIET_MS) return this.latest.text;
    }
    return this.isBehind ? null : otherwise;
  }

  /** The part of the complete text that has changed since somebody began to type. */
  get changed(): Part | null {
    return this.latest.changed;
  }

  /** As far as the program has told it. */
  get text(): string {
    return this.latest.text;
  }

  private get latest(): ChangingText {
    return (this.lastKey === 'letter' && this.beforeClearing) || this.letters;
  }
}
