import { useEffect, useState } from 'react';

/** One run at a time: `start` returns the signal of a new run, which `stop` or unmounting aborts. */
export function useAbort() {
  const [run] = useState(() => {
    let controller: AbortController | undefined;
    const stop = () => controller?.abort();
    const start = () => {
      stop();
      controller = new AbortController();
      return controller.signal;
    };
    return { start, stop };
  });
  useEffect(() => run.stop, [run]);
  return run;
}
