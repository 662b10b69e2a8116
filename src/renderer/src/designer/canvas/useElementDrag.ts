import type { CoverElement } from '@shared/export/template';
import { type PointerEvent, type RefObject, useRef, useState } from 'react';
import { dragBox, type Handle, type SnapLines } from './dragBox';
import { patchElement } from './elements';

/** How far the pointer goes before a press becomes a drag, in per cent of the page. */
const THRESHOLD = 0.15;
const NO_LINES: SnapLines = { x: [], y: [] };

export interface CanvasEdits {
  onSelect: (id: string | null) => void;
  /** A live change during a drag. */
  onChange: (elements: CoverElement[]) => void;
  /** A finished change, for undo. */
  onCommit: (elements: CoverElement[]) => void;
}

interface Drag {
  handle: Handle;
  /** The pointer, the element and the page on screen at the press. */
  x: number;
  y: number;
  orig: CoverElement;
  rect: DOMRect;
  /** The last live change. The release can come before React has rendered it. */
  moved: CoverElement[] | null;
}

export function useElementDrag(
  page: RefObject<HTMLElement | null>,
  elements: CoverElement[],
  edits: CanvasEdits,
) {
  const drag = useRef<Drag | null>(null);
  const [lines, setLines] = useState(NO_LINES);

  function begin(press: PointerEvent<HTMLElement>, orig: CoverElement, handle: Handle) {
    if (press.button !== 0 || !page.current) return;
    press.stopPropagation();
    press.preventDefault();
    // Before selecting: a number box that is left hands its value to the element selected until now.
    page.current.focus({ preventScroll: true });
    edits.onSelect(orig.id);
    press.currentTarget.setPointerCapture(press.pointerId);
    const rect = page.current.getBoundingClientRect();
    drag.current = { handle, x: press.clientX, y: press.clientY, orig, rect, moved: null };
  }

  function move({ clientX, clientY, altKey, shiftKey }: PointerEvent) {
    if (!drag.current) return;
    const { handle, x, y, orig, rect, moved } = drag.current;
    const dx = ((clientX - x) / rect.width) * 100;
    const dy = ((clientY - y) / rect.height) * 100;
    if (!moved && Math.abs(dx) + Math.abs(dy) < THRESHOLD) return;
    const others = elements.filter(({ id }) => id !== orig.id);
    const dragged = dragBox(orig, handle, { dx, dy, altKey, shiftKey }, others);
    drag.current.moved = patchElement(elements, orig.id, dragged.box);
    setLines(dragged.lines);
    edits.onChange(drag.current.moved);
  }

  function end() {
    drag.current = null;
    setLines(NO_LINES);
  }

  function release() {
    if (drag.current?.moved) edits.onCommit(drag.current.moved);
    end();
  }

  return {
    lines,
    begin,
    end,
    follow: { onPointerMove: move, onPointerUp: release, onPointerCancel: release },
  };
}
