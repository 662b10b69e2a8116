import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useWindowEvent } from '@/lib/useWindowEvent';

const REACHABLE =
  'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, summary, [contenteditable="true"], [tabindex]:not([tabindex="-1"])';

/**
 * For a dialog's box: the focus enters it unless its content took it, Tab stays inside, and what had the
 * focus before gets it back in the end.
 */
export function useFocusTrap(isTop: () => boolean) {
  const ref = useRef<HTMLDivElement>(null);
  const [before] = useState(() => document.activeElement);

  useEffect(() => {
    const box = ref.current;
    if (!box?.contains(document.activeElement)) box?.focus();
    return () => {
      const { activeElement } = document;
      const taken = activeElement && activeElement !== document.body;
      if (taken || !(before instanceof HTMLElement)) return;
      // What the dialog did may have brought something else into view.
      before.focus({ preventScroll: true });
      // Buttons that show only while their row is pointed at may be hidden by now.
      if (document.activeElement !== before)
        before.closest<HTMLElement>('[tabindex]')?.focus({ preventScroll: true });
    };
  }, [before]);

  useWindowEvent('keydown', ({ key }) => {
    // A button that is disabled once it was pressed loses the focus.
    const lost = document.activeElement === document.body;
    if (key === 'Tab' && lost && isTop()) ref.current?.focus();
  });

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    const box = ref.current;
    if (event.key !== 'Tab' || event.defaultPrevented || !box) return;
    const reachable = [...box.querySelectorAll<HTMLElement>(REACHABLE)].filter((element) =>
      element.checkVisibility({ visibilityProperty: true }),
    );
    const [first] = reachable;
    const last = reachable.at(-1);
    const { activeElement } = document;
    const leaves = event.shiftKey ? activeElement === first || activeElement === box : activeElement === last;
    if (!leaves) return;
    event.preventDefault();
    (event.shiftKey ? last : first)?.focus();
  };

  return { ref, onKeyDown, tabIndex: -1 };
}
