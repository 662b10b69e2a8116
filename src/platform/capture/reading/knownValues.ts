const MOST_KEPT = 300;
/** Scans run behind the capture. */
const KEPT_MS = 15 * 60_000;
/** How much is kept of what stands before a value. */
export const LEAD = 12;

export interface KnownValue {
  value: string;
  /** What stands before it in a text, such as a tab's title. */
  lead: string;
}

/** The sensitive values that were looked for lately. Only in memory. */
export class KnownValues {
  private readonly values = new Map<string, KnownValue>();
  private expiry: NodeJS.Timeout | undefined;

  /** `shown` are texts in which they may stand. */
  note(values: readonly string[], shown: readonly string[]): void {
    for (const value of values) {
      const text = shown.find((one) => one.indexOf(value) > 0) ?? '';
      this.values.delete(value);
      this.values.set(value, { value, lead: text.slice(0, text.indexOf(value)).slice(-LEAD) });
    }
    for (const oldest of this.values.keys()) if (this.values.size > MOST_KEPT) this.values.delete(oldest);
    clearTimeout(this.expiry);
    this.expiry = setTimeout(() => this.values.clear(), KEPT_MS).unref();
  }

  get all(): KnownValue[] {
    return [...this.values.values()];
  }
}
