import type { KeyStore } from '../../ai/keys';

const ENTRY = 'ninjaone-org-directory';

/** The organization directory in its encrypted file, which is decrypted once a run. */
export class DirectoryStore {
  #text: string | null | undefined;

  constructor(
    private readonly store: KeyStore,
    /** Where earlier versions kept it. */
    private readonly legacy: KeyStore,
  ) {}

  get(): string | null {
    if (this.#text !== undefined) return this.#text;
    this.#text = this.store.get(ENTRY);
    const moved = this.#text === null && this.legacy.get(ENTRY);
    if (moved) this.set(moved);
    return this.#text;
  }

  set(text: string | null): void {
    this.#text = text;
    this.store.set(ENTRY, text);
    if (this.legacy.has(ENTRY)) this.legacy.set(ENTRY, null);
  }
}
