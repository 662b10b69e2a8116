import { useState } from 'react';
import { attempt } from '@/lib/actions';

export interface Action {
  /** The key of the action that was started last, until any action ends. */
  busy: string | null;
  /** A failure becomes an error toast. */
  act(key: string, work: () => Promise<unknown>): Promise<void>;
}

/** Tracks the action under way on a card or page, and reloads after each. */
export function useAction(reload: () => unknown): Action {
  const [busy, setBusy] = useState<string | null>(null);
  return {
    busy,
    async act(key, work) {
      setBusy(key);
      await attempt(work);
      setBusy(null);
      reload();
    },
  };
}
