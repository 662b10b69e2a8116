import type { UpdateState } from '@shared/updates';
import { useEffect, useState } from 'react';
import { attempt } from './actions';
import { useApiEvent } from './useApiEvent';

/** The update record, followed while the view is shown; nothing until the core has answered. */
export function useUpdateState() {
  const [state, setState] = useState<UpdateState>();
  useApiEvent('update-state', setState);
  useEffect(() => {
    // What an event told meanwhile is newer than the answer.
    void attempt(() => api.updates.state()).then((answer) => setState((known) => known ?? answer));
  }, []);
  const check = async () => {
    const answer = await attempt(() => api.updates.check());
    if (answer) setState(answer);
  };
  return { state, check };
}

export function installUpdate(): void {
  void attempt(() => api.updates.install());
}
