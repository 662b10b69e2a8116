import { useEffect, useEffectEvent } from 'react';

/** Listens on the whole window while the calling view is shown. */
export function useWindowEvent<K extends keyof WindowEventMap>(
  type: K,
  listener: (event: WindowEventMap[K]) => void,
  capture = false,
): void {
  const heard = useEffectEvent(listener);
  useEffect(() => {
    const hear = (event: WindowEventMap[K]) => heard(event);
    window.addEventListener(type, hear, capture);
    return () => window.removeEventListener(type, hear, capture);
  }, [type, capture]);
}
