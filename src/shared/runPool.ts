/**
 * Runs at most `limit` tasks at a time, in the items' order. A failure becomes its slot's value and stops
 * nothing. Once the signal fires no task starts, and the remaining slots stay empty.
 */
export async function runPool<T, R>(
  items: readonly T[],
  limit: number,
  task: (item: T, index: number) => Promise<R>,
  signal?: AbortSignal,
): Promise<(R | Error | undefined)[]> {
  const results = new Array<R | Error | undefined>(items.length);
  let cursor = 0;
  async function work(): Promise<void> {
    while (cursor < items.length && !signal?.aborted) {
      const index = cursor++;
      try {
        results[index] = await task(items[index] as T, index);
      } catch (error) {
        results[index] = error instanceof Error ? error : new Error(String(error));
      }
    }
  }
  await Promise.all(Array.from({ length: Math.min(limit, items.length) }, work));
  return results;
}
