import type { ScanService } from '../scan';

const LONG_MS = 1000;

/** Makes a change once all that somebody asked to hide is hidden. */
export type AfterHiding = <T>(change: () => T) => Promise<T>;

/** Copies that were made while a text is being hidden would go on showing it. */
export const afterHiding =
  (scan: Pick<ScanService, 'settle'>, tellWaiting: () => void): AfterHiding =>
  async (change) => {
    const timer = setTimeout(tellWaiting, LONG_MS);
    await scan.settle().finally(() => clearTimeout(timer));
    return change();
  };
