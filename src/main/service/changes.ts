export const PROPAGATION_DELAY_MS = 600;

/** Told after every change that a page made to the library; hands its argument back. */
export type Notify = <T>(result: T) => T;

/**
 * Announces each change at once. A short while after the last of them, reusable steps are brought into
 * their linked copies, which is announced again when it changed any. So they are after the start: the last run may
 * have ended before.
 */
export function changeNotifier(announce: () => void, propagate: () => number): Notify {
  let timer: NodeJS.Timeout | undefined;
  const schedule = () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      try {
        if (propagate() > 0) announce();
      } catch {
        // The next change tries again.
      }
    }, PROPAGATION_DELAY_MS);
  };
  schedule();
  return (result) => {
    announce();
    schedule();
    return result;
  };
}
