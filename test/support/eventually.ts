import { vi } from 'vitest';

/** Waits until the check passes. The limit only ends a wait that is in vain: a busy machine must not reach it. */
export const eventually = <T>(check: () => T | Promise<T>, interval = 50): Promise<T> =>
  vi.waitFor(check, { timeout: 30_000, interval });
