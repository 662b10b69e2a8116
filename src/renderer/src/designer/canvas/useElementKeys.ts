import type { CoverElement } from '@shared/export/template';
import type { RefObject } from 'react';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { round } from './dragBox';
import { patchElement } from './elements';
import type { CanvasEdits } from './useElementDrag';

const ARROWS: Record<string, ['x' | 'y', number]> = {
  ArrowLeft: ['x', -1],
  ArrowRight: ['x', 1],
  ArrowUp: ['y', -1],
  ArrowDown: ['y', 1],
};

/** Nudges, deletes and deselects while the focus is on the page. Runs before the studio's keys. */
export function useElementKeys(
  page: RefObject<HTMLElement | null>,
  elements: CoverElement[],
  element: CoverElement | undefined,
  { onSelect, onCommit }: CanvasEdits,
  endDrag: () => void,
): void {
  function onKeyDown(event: KeyboardEvent) {
    if (!element || !page.current?.contains(document.activeElement)) return;
    const arrow = ARROWS[event.key];
    if (arrow) {
      event.preventDefault();
      const [axis, sign] = arrow;
      const place = round(element[axis] + sign * (event.shiftKey ? 5 : 0.5));
      onCommit(patchElement(elements, element.id, { [axis]: place }));
    } else if (event.key === 'Delete' || event.key === 'Backspace') {
      event.preventDefault();
      // The release would bring the element back.
      endDrag();
      // The focus may be on the hit box that goes.
      page.current.focus({ preventScroll: true });
      onSelect(null);
      onCommit(elements.filter((other) => other !== element));
    } else if (event.key === 'Escape') {
      event.stopImmediatePropagation();
      onSelect(null);
    }
  }
  useWindowEvent('keydown', onKeyDown, true);
}
