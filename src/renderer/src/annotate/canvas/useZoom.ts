import type { Size } from '@shared/geometry';
import { type RefObject, useEffectEvent, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { annotate, useAnnotate } from '../store';
import { fitZoom } from './viewport';

const WHEEL_STEP = 1.15;

/** The zoom in use: the chosen one, else the one that fits the view into the scroll area. Ctrl + wheel changes it. */
export function useZoom(
  area: RefObject<HTMLElement | null>,
  picture: RefObject<HTMLElement | null>,
  view: Size,
): number {
  const [room, setRoom] = useState({ width: 800, height: 600 });
  const zoom = useAnnotate((state) => state.zoom) ?? fitZoom(room, view);

  const onWheel = useEffectEvent((event: WheelEvent) => {
    if (!event.ctrlKey || !picture.current) return;
    event.preventDefault();
    const old = picture.current.getBoundingClientRect();
    flushSync(() => annotate().setZoom(event.deltaY < 0 ? zoom * WHEEL_STEP : zoom / WHEEL_STEP));
    // Keeps the point under the pointer there.
    const now = picture.current.getBoundingClientRect();
    const factor = now.width / old.width;
    area.current?.scrollBy(
      now.x + (event.clientX - old.x) * factor - event.clientX,
      now.y + (event.clientY - old.y) * factor - event.clientY,
    );
  });

  useLayoutEffect(() => {
    const element = area.current as HTMLElement;
    const measure = () => {
      const { width, height } = element.getBoundingClientRect();
      setRoom({ width: Math.floor(width), height: Math.floor(height) });
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    // React's wheel listener is passive, and can't keep the page from zooming.
    const listener = (event: WheelEvent) => onWheel(event);
    element.addEventListener('wheel', listener, { passive: false });
    return () => {
      observer.disconnect();
      element.removeEventListener('wheel', listener);
    };
  }, [area]);

  return zoom;
}
