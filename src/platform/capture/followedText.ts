import { setTimeout } from 'node:timers/promises';
import type { AccessibilityEvent, Ref } from './accessibility/bus';

/** Programs answer keys late on a busy machine. One that takes fewer letters than were typed is not waited for. */
const PATIENCE_MS = 500;
const QUIET_MS = 40;
const LOOK_AGAIN_MS = 10;

interface Change {
  at: number;
  removed: number;
  inserted: string;
}

/**
 * A text while it is typed, put together from what its program tells of each change. The program may close the
 * window in answer to the last key, and half of a secret is not recognised as one.
 */
export class FollowedText {
  private readonly changes: Change[] = [];
  private changedAt = Date.now();
  private written = 0;
  private erased = 0;

  constructor(
    private readonly field: Ref,
    private readonly before: string,
  ) {}

  expect(key: 'letter' | 'eraser'): void {
    if (key === 'letter') this.written++;
    else this.erased++;
  }

  hear({ source, detail, value: at, length, content }: AccessibilityEvent): void {
    if (source[0] !== this.field[0] || source[1] !== this.field[1]) return;
    this.changedAt = Date.now();
    if (detail.startsWith('insert')) this.changes.push({ at, removed: 0, inserted: String(content) });
    else this.changes.push({ at, removed: length, inserted: '' });
  }

  /** Some letters have shown, but not yet all that were typed. */
  get isBehind(): boolean {
    return this.changes.length > 0 && this.inserted < this.written;
  }

  /**
   * The text once all letters have shown. Of a program that does not tell of every letter `otherwise` is known;
   * null where the text is known in part only.
   */
  async complete(otherwise: string | null): Promise<string | null> {
    for (const start = Date.now(); Date.now() - start < PATIENCE_MS; await setTimeout(LOOK_AGAIN_MS)) {
      if (this.inserted >= this.written && Date.now() - this.changedAt >= QUIET_MS) return this.text;
    }
    return this.isBehind ? null : otherwise;
  }

  /** Without the clearing of a field whose text was sent off. */
  private get text(): string {
    const removals = this.changes.filter(({ removed }) => removed > 0).length;
    const cleared = removals > this.erased && (this.changes.at(-1)?.removed ?? 0) > 0;
    const text = Array.from(this.before);
    for (const { at, removed, inserted } of cleared ? this.changes.slice(0, -1) : this.changes) {
      text.splice(at, removed, ...inserted);
    }
    return text.join('');
  }

  private get inserted(): number {
    return this.changes.reduce((sum, { inserted }) => sum + inserted.length, 0);
  }
}
