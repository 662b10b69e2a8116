/** Readers for values that may come from an older version, an import or a hand-edited file: none of them throws. */

export type JsonObject = Record<string, unknown>;

export function parseJson(text: unknown, fallback: unknown = null): unknown {
  if (typeof text !== 'string' || text === '') return fallback;
  try {
    return JSON.parse(text);
  } catch {
    return fallback;
  }
}

export function objectOrNull(value: unknown): JsonObject | null {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonObject) : null;
}

export function listOrEmpty(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

export function objectsIn(value: unknown): JsonObject[] {
  return listOrEmpty(value).filter((entry) => objectOrNull(entry) !== null) as JsonObject[];
}

export function textsIn(value: unknown): string[] {
  return listOrEmpty(value).filter((entry) => typeof entry === 'string');
}

export function textOr<T>(value: unknown, fallback: T): string | T {
  return typeof value === 'string' ? value : fallback;
}

export function numberOr<T>(value: unknown, fallback: T): number | T {
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback;
}

/** The first `length` UTF-16 units, without leaving half of a character at the end. */
export function cutText(value: unknown, length: number): string {
  const text = textOr(value, '');
  return text.length <= length ? text : text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
}

/** The value when it is one of those allowed, else the fallback. */
export function oneOf<T>(value: unknown, allowed: readonly T[], fallback: T): T {
  return allowed.find((each) => each === value) ?? fallback;
}

export function dateOrNull(value: unknown): string | null {
  return typeof value === 'string' && !Number.isNaN(Date.parse(value)) ? value : null;
}
