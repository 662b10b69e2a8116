import { type DependencyList, useEffect, useState } from 'react';
import { errorMessage } from '@/lib/errorMessage';

/** Neither is set while the request is under way. */
interface Answer<T> {
  value?: T;
  error?: string;
}

/** The answer to the latest request; `ask` runs anew, after the delay, whenever `inputs` change. */
export function useAnswer<T>(ask: () => Promise<T>, inputs: DependencyList, delayMs = 0) {
  const [answer, setAnswer] = useState<Answer<T> | null>(null);
  useEffect(() => {
    let latest = true;
    setAnswer(null);
    const timer = setTimeout(async () => {
      const next = await ask().then(
        (value) => ({ value }),
        (error) => ({ error: errorMessage(error) }),
      );
      if (latest) setAnswer(next);
    }, delayMs);
    return () => {
      latest = false;
      clearTimeout(timer);
    };
  }, inputs);
  return { ...answer, loading: answer === null };
}
