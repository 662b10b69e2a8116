import { useLayoutEffect, useRef } from 'react';

/** The key of the control that had the focus when this drawing took it away. */
let carried: string | null = null;

/** For the `ref` of a control that moves by being drawn anew elsewhere: the focus goes along. */
export function useFocusCarried<T extends HTMLElement>(key: string) {
  const ref = useRef<T>(null);
  useLayoutEffect(() => {
    const control = ref.current;
    if (carried === key) control?.focus();
    return () => {
      if (document.activeElement !== control) return;
      carried = key;
      queueMicrotask(() => {
        carried = null;
      });
    };
  }, [key]);
  return ref;
}
