/** Scans run behind the capture. */
const KEPT_MS = 15 * 60_000;

/** What was noted lately. Only in memory, as it holds secrets. */
export class Recent<T> {
  private readonly entries = new Map<string, T>();
  private expiry: NodeJS.Timeout | undefined;

  constructor(private readonly most: number) {}

  set(key: string, value: T): void {
    this.entries.delete(key);
    this.entries.set(key, value);
    for (const oldest of this.entries.keys()) if (this.entries.size > this.most) this.entries.delete(oldest);
    clearTimeout(this.expiry);
    this.expiry = setTimeout(() => this.entries.clear(), KEPT_MS).unref();
  }

  get(key: string): T | undefined {
    return this.entries.get(key);
  }

  get all(): T[] {
    return [...this.entries.values()];
  }
}
