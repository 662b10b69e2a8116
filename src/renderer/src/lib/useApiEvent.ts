import type { ApiEventName, ApiEvents } from '@shared/api';
import { useEffect, useEffectEvent } from 'react';

/** Follows an event of the core while the calling view is shown. */
export function useApiEvent<E extends ApiEventName>(
  event: E,
  listener: (payload: ApiEvents[E]) => void,
): void {
  const heard = useEffectEvent(listener);
  useEffect(() => api.on(event, (payload) => heard(payload)), [event]);
}
