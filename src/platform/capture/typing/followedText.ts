import { setTimeout } from 'node:timers/promises';
import { within } from '../within';

/** A change that a program tells of, in letters. */
export interface Change {
  at: number;
  removed: number;
  added: readonly string[];
}

export interface Reading {
  text: string;
  /** It consists of others, such as paragraphs, which tell of their own changes. */
  hasParts: boolean;
}

/** In place of a character, for a key that takes letters away. */
export const ERASED = '\b';
/** The same for a key that pastes. */
export const PASTED = '\u0016';

/** What a field held at one moment. */
export interface Content {
  letters: readonly string[];
  /** When somebody began to type; null when it had not been read yet. */
  before: readonly string[] | null;
  /** What has changed since then; null where the program does not tell. */
  changes: readonly Change[] | null;
}

/** The last letters show a moment after their keys, on a busy machine much later. */
const PATIENCE_MS = 500;
const QUIET_MS = 40;
/** Input methods replace what they convert: browsers then empty the field first. */
const REPLACING_MS = 30;
/** Programs also write on and on, as into a log. */
const MOST_CHANGES = 200;
const MOST_REPLACED = 10;
/** A letter may show before its key is heard. */
export const KEY_LAG_MS = 300;
const LOOK_AGAIN_MS = 10;

/**
 * The text of a field, kept current by what its program tells of each change: the program may close the window or empty
 * the field in answer to the last key, and half of a secret is not recognised as one.
 */
export class FollowedText {
  /** Null until the field has been read. */
  private letters: readonly string[] | null = null;
  private changes: readonly Change[] = [];
  hasParts = false;
  /** Since somebody began to type. */
  hasChanged = false;
  /** When somebody began to type. */
  private before: readonly string[] | null = null;
  /** What it held before its program emptied it, as it does when a message is sent off. */
  private beforeClearing: Content | null = null;
  /** What it held each time before its program took something away, since the end of what was typed. */
  private replaced: readonly Content[] = [];
  private isErasing = false;
  private changedAt = 0;
  private version = 0;
  private reading: Promise<void> | null = null;

  constructor(private readonly read: () => Promise<Reading | null>) {
    this.refresh();
  }

  /** A key is heard. What changed well before it is not somebody's typing. */
  expect(): void {
    if (Date.now() - this.changedAt > KEY_LAG_MS) this.begin();
  }

  private begin(): void {
    this.changes = [];
    this.hasChanged = false;
    this.beforeClearing = null;
    this.replaced = [];
    this.before = this.letters;
  }

  /** `typed` is the character that was typed last. */
  apply(change: Change, typed: string): void {
    const { at, removed, added } = change;
    const before = this.latest;
    this.isErasing = typed === ERASED;
    if (removed > 0 && this.hasChanged) this.replaced = [...this.replaced.slice(1 - MOST_REPLACED), before];
    this.changes = [...this.changes, change];
    if (this.changes.length > MOST_CHANGES) this.changes = [joined(this.letters ?? [], this.changes)];
    if (this.letters && !this.hasParts)
      this.letters = [...this.letters.slice(0, at), ...added, ...this.letters.slice(at + removed)];
    const isReplacing = added.length > 0 && Date.now() - this.changedAt <= REPLACING_MS;
    // Firefox takes a text out and puts it in again when it lays out its page anew. A person does so with a paste, or with
    // the key of a single letter.
    const isPutBack =
      isReplacing &&
      added.length > 1 &&
      typed !== PASTED &&
      this.beforeClearing !== null &&
      before.letters.join('') === this.letters?.join('');
    // Typing or pasting over a selected text empties the field too, and so does a program that writes it in capitals.
    if (this.isErasing || isReplacing || added.some((letter) => writes(typed, letter)))
      this.beforeClearing = null;
    else if (this.letters?.length === 0 && before.letters.length > 0) this.beforeClearing = before;
    this.noteChange();
    if (!isPutBack) return;
    this.changes = before.changes ?? [];
    this.hasChanged = this.changes.length > 0;
  }

  /** Something within it has changed. */
  noteChange(): void {
    this.hasChanged = true;
    this.version++;
    this.changedAt = Date.now();
    this.refresh();
  }

  /** Programs refuse letters that they have told of, and tell nothing of others. */
  private refresh(): void {
    this.reading ??= this.readOnce().finally(() => {
      this.reading = null;
    });
  }

  private async readOnce(): Promise<void> {
    for (let version = -1; version !== this.version; ) {
      if (version >= 0) await setTimeout(LOOK_AGAIN_MS);
      version = this.version;
      const reading = await this.read().catch(() => null);
      // What has changed meanwhile is in the answer or not.
      if (!reading || version !== this.version) continue;
      const { latest } = this;
      this.letters = Array.from(reading.text);
      this.hasParts = reading.hasParts;
      if (version === 0) this.before ??= this.letters;
      // An editor of paragraphs tells of nothing itself, and is rebuilt at times.
      if (isBlank(this.letters) && !isBlank(latest.letters) && !this.isErasing) this.beforeClearing = latest;
      else if (this.hasParts) this.beforeClearing = null;
    }
  }

  /** Whether it is another text than when somebody began to type. Reads it again for the next time it is asked. */
  differs(): boolean {
    this.refresh();
    return this.letters?.join('') !== this.before?.join('');
  }

  /** Whether the program has emptied the field since the last letter was typed. */
  async isCleared(): Promise<boolean> {
    await this.reading;
    return this.beforeClearing !== null && isBlank(this.letters ?? []);
  }

  get shown(): string {
    return this.latest.letters.join('');
  }

  /** Some programs tell of a change long after their text holds it, so only a reading after it is sure. */
  private holds(typed: string): boolean {
    return !this.reading && includes(this.latest, typed);
  }

  /** The text, when it holds already what was typed last. What changes from now on belongs to the next one. */
  take(typed: string): Content | null {
    const { latest } = this;
    this.replaced = [];
    if (!typed || !this.hasChanged || !this.holds(typed)) return null;
    this.begin();
    return latest;
  }

  /** Waits until the text holds what was typed last. Null where the program answers no more before that. */
  async complete(typed: string): Promise<Content | null> {
    const start = Date.now();
    while (!this.holds(typed) || Date.now() - this.changedAt < QUIET_MS) {
      if (Date.now() - start > PATIENCE_MS) {
        // A full field takes no more letters, but answers; a busy program has yet to show them.
        const reading = await within(PATIENCE_MS, this.read(), null).catch(() => null);
        if (!reading) return null;
        break;
      }
      await setTimeout(LOOK_AGAIN_MS);
      if (!this.holds(typed)) this.refresh();
    }
    const { latest, replaced } = this;
    this.begin();
    // A busy program shows the last letters together with its answer to the press that followed them.
    return [latest, ...replaced.toReversed()].find((content) => includes(content, typed)) ?? latest;
  }

  private get latest(): Content {
    const { before, hasParts } = this;
    return (
      this.beforeClearing ?? { letters: this.letters ?? [], before, changes: hasParts ? null : this.changes }
    );
  }
}

const writes = (typed: string, letter: string) =>
  typed === PASTED || letter.toLowerCase() === typed.toLowerCase();

const includes = ({ letters }: Content, typed: string) =>
  letters.join('').toLowerCase().includes(typed.toLowerCase());

const isBlank = (letters: readonly string[]) => letters.join('').trim() === '';

/**
 * The part that was typed. Programs tell only what differs: the first letters are missing when the text that was typed
 * over, or in front of, begins with the same ones. A word that may lack some counts whole.
 */
export function typedPart({ letters, before, changes }: Content): string {
  const [start, end] = changes ? changedPart(letters.length, changes) : differentPart(before ?? [], letters);
  const text = (from: number, to: number) => letters.slice(from, to).join('');
  const part = text(start, end);
  let from = start;
  while (!isGap(letters, from - 1)) from--;
  const isOver = !before || !isBlank(before.slice(start, before.length - letters.length + end));
  const isInFront = from < start && !isGap(letters, end) && part.endsWith(text(from, start));
  if (!part || !(isOver || isInFront)) return part;
  let to = isOver ? end : end - start + from;
  while (!isGap(letters, to - 1) && !isGap(letters, to)) to++;
  return text(from, to);
}

/** Whether this letter parts words. A blank within a number does not. */
const isGap = (letters: readonly string[], at: number) =>
  /[\s、。，！？；：]/.test(letters[at] ?? ' ') &&
  !/^[\d)][^\S\n][\d(]$/.test(letters.slice(Math.max(0, at - 1), at + 2).join(''));

type Part = readonly [start: number, end: number];

/** Of a text with so many letters, the part that these changes have made. */
function changedPart(length: number, changes: readonly Change[]): Part {
  let start = length;
  let rest = length;
  let before = length;
  for (const { at, removed, added } of changes.toReversed()) {
    start = Math.min(start, at);
    rest = Math.min(rest, before - at - added.length);
    before += removed - added.length;
  }
  // Some programs tell places that are a little off.
  return [Math.max(0, start), length - Math.max(0, rest)];
}

/** All changes as one. */
function joined(letters: readonly string[], changes: readonly Change[]): Change {
  const [start, end] = changedPart(letters.length, changes);
  const growth = changes.reduce((sum, { removed, added }) => sum + added.length - removed, 0);
  return { at: start, removed: end - start - growth, added: letters.slice(start, end) };
}

function differentPart(before: readonly string[], after: readonly string[]): Part {
  const most = Math.min(before.length, after.length);
  let start = 0;
  while (start < most && before[start] === after[start]) start++;
  let rest = 0;
  while (rest < most - start && before.at(-1 - rest) === after.at(-1 - rest)) rest++;
  return [start, after.length - rest];
}
