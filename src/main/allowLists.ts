import { resolve } from 'node:path';
import { isSamePath } from './samePath';

const holds = (keys: Set<string>, key: string) =>
  keys.has(key) || [...keys].some((held) => isSamePath(held, key));

/** Folders the person chose in this run: the only ones exports are written into. */
export class ChosenFolders {
  private readonly keys = new Set<string>();

  key(folder: string): string {
    return resolve(folder);
  }

  allow(folder: string): void {
    this.keys.add(this.key(folder));
  }

  has(folder: unknown): boolean {
    return typeof folder === 'string' && folder !== '' && holds(this.keys, this.key(folder));
  }

  assert(folder: unknown): void {
    if (!this.has(folder)) throw new Error('Choose where to save first.');
  }
}

/** Whoever changes to this application may pick all guides at once. */
const MOST_FILES = 10_000;

/** Files the person picked, dropped or opened the app with: the only ones imports and restores read. */
export class ChosenFiles {
  private readonly keys = new Set<string>();

  key(file: string): string {
    return resolve(file);
  }

  allow(file: unknown): void {
    if (!isFileName(file)) return;
    this.keys.add(this.key(file));
    if (this.keys.size > MOST_FILES) {
      const [oldest] = this.keys;
      this.keys.delete(oldest as string);
    }
  }

  has(file: unknown): boolean {
    return isFileName(file) && holds(this.keys, this.key(file));
  }

  assert(file: unknown): void {
    if (!this.has(file))
      throw new Error('Choose the file with the Import button, or drop it on the window, first.');
  }
}

function isFileName(value: unknown): value is string {
  return typeof value === 'string' && value !== '' && !value.includes('\0');
}
