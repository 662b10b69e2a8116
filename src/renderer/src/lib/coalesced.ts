/**
 * `load` as a function that may be called at any rate: one run is under way and at most one waits for its end.
 * Whoever calls meanwhile shares the waiting run, which reads everything that has changed until it starts.
 */
export function coalesced(load: () => Promise<void>): () => Promise<void> {
  let running = Promise.resolve();
  let waiting: Promise<void> | null = null;
  return () => {
    waiting ??= running
      // Whoever started that run hears of its failure.
      .catch(() => {})
      .then(() => {
        waiting = null;
        running = load();
        return running;
      });
    return waiting;
  };
}
