/** Whoever started the export stopped it: there is nothing to tell. */
export class ExportCancelled extends Error {
  override name = 'ExportCancelled';

  constructor() {
    super('Export cancelled');
  }
}

export function stopIfCancelled(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new ExportCancelled();
}

/** Stops waiting as soon as the export is cancelled; the work itself goes on. */
export function unlessCancelled<T>(work: Promise<T>, signal: AbortSignal | undefined): Promise<T> {
  return new Promise((resolve, reject) => {
    const cancel = () => reject(new ExportCancelled());
    if (signal?.aborted) cancel();
    signal?.addEventListener('abort', cancel);
    work.then(resolve, reject).finally(() => signal?.removeEventListener('abort', cancel));
  });
}
