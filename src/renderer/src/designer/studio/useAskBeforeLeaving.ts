import { useEffect, useEffectEvent } from 'react';

/** A key, the palette or the core can show another page at any time, and the studio would go with its page. */
export function useAskBeforeLeaving(unsaved: boolean, mayLeave: () => Promise<boolean>): void {
  const ask = useEffectEvent(mayLeave);
  useEffect(() => {
    if (!unsaved) return;
    const hold = async (event: NavigateEvent) => {
      if (!event.hashChange || !event.cancelable) return;
      event.preventDefault();
      const { hash } = new URL(event.destination.url);
      if (!(await ask())) return;
      navigation.removeEventListener('navigate', hold);
      window.location.hash = hash;
    };
    navigation.addEventListener('navigate', hold);
    return () => navigation.removeEventListener('navigate', hold);
  }, [unsaved]);
}
