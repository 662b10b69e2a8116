import { detectSensitive, type SensitiveKind } from '.';

/** In a window's title a dash and the browser's name follow the last value. */
const NAMED_VALUE = /([?&#][^\s=?&#]*=)((?:(?! [-–—] )[^&#])+)/g;

const decoded = (value: string) => new URLSearchParams(`value=${value}`).get('value')!;

/**
 * Empties the sensitive values in the query and fragment of a web address, or of a name made from one. The rest is
 * left alone: a long path looks like a key.
 */
export function withoutSensitiveValues(address: string, kinds: readonly SensitiveKind[]): string {
  return address.replace(NAMED_VALUE, (whole, name: string, value: string) =>
    detectSensitive(decoded(value), kinds).length > 0 ? name : whole,
  );
}
