import { setTimeout } from 'node:timers/promises';
import type { PhysicalRect } from '../../types';
import type { NativeElement } from '../types';
import { mostKeysFor } from '../typing/typedText';
import type { Ref } from './bus';

const READ_AFTER_MS = [15, 60, 200];
const LOOKS = 6;
const LOOK_AGAIN_MS = 40;

/** As many letters as were typed; null where that is not known. */
export interface DirectText {
  element: NativeElement;
  text: string | null;
}

/**
 * Typing straight into something that is only selected. The first letter opens an editor over it, which does not tell
 * of every change and is gone with the end of the entry, so it is read after each key.
 */
export abstract class DirectEntry {
  protected shown = '';
  protected keys = 0;
  private readKeys = 0;
  private isDue = false;
  private reading: Promise<void> | null = null;

  /** Whether Enter starts a new line. */
  readonly isPage: boolean = false;

  /** Where that stands on the screen, as soon as it is known. */
  abstract bounds: PhysicalRect | null;

  abstract get isOpen(): boolean;

  /** Whether this control, which got the keyboard, is a part of the editor. */
  abstract takes(ref: Ref): boolean;

  /** Null when no editor was seen. */
  abstract result(letters: number): Promise<DirectText | null>;

  /** A key or click may have opened something else. */
  settle(): void {}

  key(): void {
    this.keys++;
    for (const ms of READ_AFTER_MS) void setTimeout(ms).then(() => this.read());
  }

  protected abstract textNow(): Promise<string | null>;

  /** One reading at a time, and another one after it where more was asked for: they must not hold up the typing. */
  protected read(): Promise<void> {
    this.isDue = true;
    this.reading ??= this.readWhileDue();
    return this.reading;
  }

  private async readWhileDue(): Promise<void> {
    while (this.isDue) {
      this.isDue = false;
      const { keys } = this;
      const text = await this.textNow().catch(() => null);
      if (!text) continue;
      this.shown = text;
      this.readKeys = keys;
    }
    this.reading = null;
  }

  /** A busy program shows its letters after the readings that the keys set off. */
  protected async typed(letters: number, find: () => Promise<string>): Promise<string | null> {
    let text = '';
    for (let look = 0; look < LOOKS; look++) {
      text = await find();
      if (Array.from(text).length === letters) return text;
      await setTimeout(LOOK_AGAIN_MS);
      await this.read();
    }
    return Array.from(text).length < letters && letters <= mostKeysFor(text) ? text : null;
  }

  /** What was read after the last key. */
  protected get latest(): string {
    return this.readKeys === this.keys ? this.shown : '';
  }
}
