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
