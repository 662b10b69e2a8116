import { useCallback, useState } from 'react';

const listeners = new WeakMap<Element, (near: boolean) => void>();

const observer = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting } of entries) listeners.get(target)?.(isIntersecting);
  },
  { scrollMargin: '100%' },
);

/**
 * Whether the element that takes `ref` is in view, or would be after scrolling by one screen. What costs much
 * to draw waits for it.
 */
export function useNearView(atFirst = false) {
  const [near, setNear] = useState(atFirst);
  const ref = useCallback((element: Element | null) => {
    if (!element) return;
    listeners.set(element, setNear);
    observer.observe(element);
    return () => observer.unobserve(element);
  }, []);
  return { ref, near };
}
