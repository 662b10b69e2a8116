import { PlainError } from '../errors';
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

/** Refuses the change instead of waiting: the editor takes no other one while one of its own waits. */
export function unlessHiding<T>(scan: ScanService, change: () => T): T {
  if (scan.isHiding) throw new PlainError('This is possible once the text is hidden in all screenshots.');
  return change();
}
