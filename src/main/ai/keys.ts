import { copyFileSync, readFileSync, statSync } from 'node:fs';
import { objectOrNull } from '@shared/json';
import { replaceFile } from '../atomic';
import { PlainError } from '../errors';

/** The operating system's secure storage for the signed-in account. */
export interface Cipher {
  available(): boolean;
  encrypt(text: string): Uint8Array;
  /** Fails on bytes that this account did not encrypt. */
  decrypt(bytes: Uint8Array): string;
}

/** Names and their secrets, encrypted, as base64 text. */
type Entries = Record<string, unknown>;

const OWNER_ONLY = 0o600;

/** Named secrets in one file, never in the clear. */
export class KeyStore {
  private snapshot: { stamp: string; entries: Entries } | null = null;

  constructor(
    private readonly file: string,
    private readonly cipher: Cipher,
  ) {}

  get(name: string): string | null {
    const stored = this.read()[name];
    if (typeof stored !== 'string' || !stored) return null;
    try {
      return this.cipher.decrypt(Buffer.from(stored, 'base64'));
    } catch {
      return null;
    }
  }

  has(name: string): boolean {
    return this.get(name) !== null;
  }

  /** Without a secret the entry is removed. */
  set(name: string, secret: string | null): void {
    const text = secret?.trim();
    if (text && !this.cipher.available())
      throw new PlainError("Windows can't encrypt the key on this account, so it wasn't saved");
    const { [name]: _replaced, ...entries } = this.forChange();
    if (text) entries[name] = Buffer.from(this.cipher.encrypt(text)).toString('base64');
    this.write(entries);
  }

  private read(): Entries {
    try {
      return this.load();
    } catch {
      return {};
    }
  }

  private load(): Entries {
    const stats = statSync(this.file, { throwIfNoEntry: false });
    if (!stats) return {};
    const stamp = `${stats.mtimeMs} ${stats.ctimeMs} ${stats.size}`;
    if (this.snapshot?.stamp !== stamp) {
      const entries = objectOrNull(JSON.parse(readFileSync(this.file, 'utf8')));
      if (!entries) throw new SyntaxError('Not a key file');
      this.snapshot = { stamp, entries };
    }
    return this.snapshot.entries;
  }

  /**
   * The whole file is written again, so a failure to read it must not look like an empty store: the other
   * secrets would be lost. A damaged file is kept aside.
   */
  private forChange(): Entries {
    try {
      return this.load();
    } catch (error) {
      if (!(error instanceof SyntaxError)) throw error;
      copyFileSync(this.file, `${this.file}.damaged`);
      return {};
    }
  }

  private write(entries: Entries): void {
    replaceFile(this.file, JSON.stringify(entries), OWNER_ONLY);
    this.snapshot = null;
  }
}
