import { useEffect, useEffectEvent } from 'react';

/** Repeats the work while the calling view is shown. Null pauses it. */
export function useInterval(work: () => unknown, ms: number | null): void {
  const run = useEffectEvent(work);
  useEffect(() => {
    if (ms === null) return;
    const timer = setInterval(() => run(), ms);
    return () => clearInterval(timer);
  }, [ms]);
}
