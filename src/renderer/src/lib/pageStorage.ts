import { parseJson } from '@shared/json';

/** A preference kept in the page's storage; null when there is none or it can't be read. */
export function readPreference(key: string): unknown {
  try {
    return parseJson(localStorage.getItem(key));
  } catch {
    return null;
  }
}

export function writePreference(key: string, value: unknown): void {
  try {
    localStorage.setItem(key, JSON.stringify(value));
  } catch {
    // Storage is full or unavailable: losing a preference is not worth a message.
  }
}
