import { Recent } from './recent';

const MOST_KEPT = 300;
/** How much is kept of what stands before a value. */
export const LEAD = 12;

export interface KnownValue {
  value: string;
  /** What stands before it in a text, such as a tab's title. */
  lead: string;
}

/** The sensitive values that were looked for lately. */
export class KnownValues {
  private readonly values = new Recent<KnownValue>(MOST_KEPT);

  /** `shown` are texts in which they may stand. */
  note(values: readonly string[], shown: readonly string[]): void {
    for (const value of values) {
      const text = shown.find((one) => one.indexOf(value) > 0) ?? '';
      this.values.set(value, { value, lead: text.slice(0, text.indexOf(value)).slice(-LEAD) });
    }
  }

  get all(): KnownValue[] {
    return this.values.all;
  }
}
