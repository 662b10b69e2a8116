import { runPool } from './runPool';

/**
 * Runs the task for each item, at most `limit` at once. After a failure no further item starts; the call
 * fails with the first failure once the running tasks have ended, so the caller may clean up after them.
 */
export async function pool<T>(
  items: readonly T[],
  limit: number,
  task: (item: T) => Promise<void>,
): Promise<void> {
  const failed = new AbortController();
  const run = (item: T) => task(item).catch((error) => failed.abort(error));
  await runPool(items, limit, run, failed.signal);
  failed.signal.throwIfAborted();
}
