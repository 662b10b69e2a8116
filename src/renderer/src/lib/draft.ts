import { beginWork } from '@/stores/openWork';
import { attempt } from './actions';

/** May answer a promise. When that rejects, the person is told and the text is offered again. */
export type SaveText = (text: string) => unknown;

/** No more than this is lost in a crash, however long someone types without a pause. */
const LONGEST_MS = 3000;

export interface DraftRules {
  pauseMs?: number;
  /**
   * Whether a pause saves an emptied field too. Otherwise that waits until the field is left: the person may be
   * about to type anew.
   */
  savesBlank?: boolean;
}

/** The text of a field that saves itself: when the typing pauses or goes on long, and when the field is left. */
export class Draft {
  onCommit: SaveText;
  #text: string;
  #value: string;
  #show: (text: string) => void;
  readonly #rules: Required<DraftRules>;
  #editing = false;
  /** What the owner got and has not answered with a new value. */
  #handedOver: string | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #typingSince: number | null = null;
  #endWork: (() => void) | null = null;

  constructor(value: string, onCommit: SaveText, show: (text: string) => void, rules: DraftRules = {}) {
    this.#text = value;
    this.#value = value;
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
    this.#set(this.#value);
  }

  /** A new value from outside shows at once, but never replaces what the person is typing. */
  take(value: string): void {
    if (value === this.#value) return;
    const isUntouched = this.#text === this.#value && this.#handedOver === null;
    this.#value = value;
    this.#handedOver = null;
    if (!this.#editing || isUntouched) this.#set(value);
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
    if (text === (this.#handedOver ?? this.#value)) return;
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
