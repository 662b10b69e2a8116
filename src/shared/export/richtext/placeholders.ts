import { escapeHtml } from './entities';

/** Fills `[[Key]]` tokens; a key without a value stays as written. */
export function fillPlaceholders(text: string, values: Record<string, string>, escaped = false): string {
  return text.replace(/\[\[([\w-]+)\]\]/g, (token, key: string) => {
    const found = [key, key.toLowerCase()].find((name) => Object.hasOwn(values, name));
    if (found === undefined) return token;
    const value = values[found]!;
    return escaped ? escapeHtml(value) : value;
  });
}
