import { useLayoutEffect, useRef, useState } from 'react';
import { useWindowEvent } from '@/lib/useWindowEvent';

/** The part moves on by this many rows, so that most scrolling draws nothing anew. */
const PACE = 5;

/**
 * The part of a long list to draw, every row being `rowHeight` pixels high. The element that scrolls takes
 * `scroller`; `above` and `below` are the heights of what is left out.
 */
export function useRowWindow(count: number, rowHeight: number) {
  const ref = useRef<HTMLDivElement>(null);
  const [first, setFirst] = useState(0);
  const [visible, setVisible] = useState(0);

  const look = () => {
    const element = ref.current;
    if (!element) return;
    setFirst(Math.floor(element.scrollTop / (rowHeight * PACE)) * PACE);
    setVisible(Math.ceil(element.clientHeight / rowHeight));
  };
  // A list that got shorter may have moved.
  useLayoutEffect(look, [count]);
  useWindowEvent('resize', look);

  const start = Math.min(Math.max(0, first - PACE), count);
  const end = Math.min(first + visible + 2 * PACE, count);
  return {
    scroller: { ref, onScroll: look },
    start,
    end,
    above: start * rowHeight,
    below: (count - end) * rowHeight,
  };
}
