export type OnProgress = (done: number, total: number, label: string) => void;

export class Cancelled extends Error {
  constructor() {
    super('Import cancelled');
  }
}

/** Works through a list in order and reports each item. A set signal stops it before the next one. */
export function inTurn(onProgress: OnProgress, signal: AbortSignal | undefined) {
  return async <T, R>(label: string, items: T[], work: (item: T) => Promise<R>): Promise<R[]> => {
    const results: R[] = [];
    for (const item of items) {
      if (signal?.aborted) throw new Cancelled();
      onProgress(results.length, items.length, label);
      results.push(await work(item));
    }
    return results;
  };
}
