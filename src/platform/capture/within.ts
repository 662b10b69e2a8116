import { setTimeout } from 'node:timers/promises';

/** Other programs may hang: after this time `otherwise` counts as their answer. */
export function within<T, U>(ms: number, answer: Promise<T>, otherwise: U): Promise<T | U> {
  const late = new AbortController();
  const limit = setTimeout(ms, otherwise, { ref: false, signal: late.signal }).catch(() => otherwise);
  return Promise.race([answer, limit]).finally(() => late.abort());
}
