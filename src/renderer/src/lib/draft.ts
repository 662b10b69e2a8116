import { beginWork } from '@/stores/openWork';
import { attempt } from './actions';

/*
 * What somebody types in a field that saves itself, while its text may change elsewhere:
 *
 * - It is saved when the typing pauses or goes on long, and when the field is left. An emptied field waits until it is left:
 *   the person may be about to type anew.
 * - Until it is saved, it stays in the field. Sync leaves the open guide alone meanwhile, and what else comes from elsewhere
 *   is replaced by what was typed. Nothing is merged.
 * - Where nothing waits to be saved, a text from elsewhere shows at once, even if somebody is in the field.
 * - When saving fails, the person is told. The text stays until another one comes from elsewhere, and is saved when the field
 *   is left the next time.
 */

/** May answer a promise, which rejects when saving fails. */
export type SaveText = (text: string) => unknown;

/** No more than this is lost in a crash, however long someone types without a pause. */
const LONGEST_MS = 3000;

export interface DraftRules {
  pauseMs?: number;
  /** Saves an emptied field like any other. */
  savesBlank?: boolean;
}

export class Draft {
  onCommit: SaveText;
  #text: string;
  #stored: string;
  #show: (text: string) => void;
  readonly #rules: Required<DraftRules>;
  #editing = false;
  /** On its way to be stored: the owner has not answered with a new value. */
  #handedOver: string | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #typingSince: number | null = null;
  #endWork: (() => void) | null = null;

  constructor(value: string, onCommit: SaveText, show: (text: string) => void, rules: DraftRules = {}) {
    this.#text = value;
    this.#stored = value;
    this.onCommit = onCommit;
    this.#show = show;
    this.#rules = { pauseMs: 800, savesBlank: false, ...rules };
  }

  enter(): void {
    this.#editing = true;
  }

  type(text: string): void {
    this.#editing = true;
    this.#endWork ??= beginWork();
    this.#set(text);
    const { pauseMs, savesBlank } = this.#rules;
    if (!savesBlank && !text.trim()) {
      this.#stopWaiting();
      return;
    }
    clearTimeout(this.#timer);
    this.#typingSince ??= Date.now();
    const longest = this.#typingSince + LONGEST_MS - Date.now();
    this.#timer = setTimeout(() => this.#handOver(), Math.min(pauseMs, longest));
  }

  /** Also for a field that goes away. */
  leave(): void {
    if (!this.#editing) return;
    this.#editing = false;
    this.#handOver();
  }

  revert(): void {
    this.#stopTyping();
    this.#editing = false;
    this.#set(this.#stored);
  }

  /** The stored text has changed, by this field or elsewhere. */
  take(value: string): void {
    if (value === this.#stored) return;
    const isSaved = this.#text === this.#stored && this.#handedOver === null;
    this.#stored = value;
    this.#handedOver = null;
    if (!this.#editing || isSaved) this.#set(value);
  }

  #set(text: string): void {
    this.#text = text;
    this.#show(text);
  }

  #stopWaiting(): void {
    clearTimeout(this.#timer);
    this.#typingSince = null;
  }

  #stopTyping(): void {
    this.#stopWaiting();
    this.#endWork?.();
    this.#endWork = null;
  }

  #handOver(): void {
    this.#stopTyping();
    const text = this.#text;
    if (text === (this.#handedOver ?? this.#stored)) return;
    this.#handedOver = text;
    void attempt(async () => {
      try {
        await this.onCommit(text);
      } catch (error) {
        if (this.#handedOver === text) this.#handedOver = null;
        throw error;
      }
    });
  }
}
