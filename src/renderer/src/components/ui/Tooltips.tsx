import { useLayoutEffect, useRef, useState } from 'react';
import { useWindowEvent } from '@/lib/useWindowEvent';
import './tooltips.css';

const DELAY_MS = 450;
const GAP = 6;

interface Shown {
  text: string;
  target: DOMRect;
}

const isCutOff = ({ scrollWidth, clientWidth }: Element) => scrollWidth > clientWidth;

function tooltipOf(element: HTMLElement): string | undefined {
  // biome-ignore lint/performance/useDomNodeTextContent: its text may be hidden for want of room
  const { innerText } = element;
  const { tooltip } = element.dataset;
  // A button that already reads so needs no tooltip.
  const isLegible = tooltip === innerText && ![element, ...element.querySelectorAll('*')].some(isCutOff);
  return isLegible ? undefined : tooltip;
}

/** Shows the `data-tooltip` text of whatever the pointer rests on or the keyboard reaches. */
export function Tooltips() {
  const [shown, setShown] = useState<Shown | null>(null);
  const pending = useRef<{ element: Element | null; timer?: number }>({ element: null });

  const point = (element: Element | null) => {
    if (element === pending.current.element) return;
    clearTimeout(pending.current.timer);
    setShown(null);
    const show = () => {
      const text = element?.isConnected && tooltipOf(element as HTMLElement);
      if (text) setShown({ text, target: element.getBoundingClientRect() });
    };
    pending.current = { element, timer: element ? window.setTimeout(show, DELAY_MS) : undefined };
  };
  const hide = () => {
    clearTimeout(pending.current.timer);
    setShown(null);
  };
  const tipped = (event: Event) =>
    event.target instanceof Element ? event.target.closest('[data-tooltip]') : null;

  useWindowEvent('pointerover', (event) => point(tipped(event)));
  useWindowEvent('focusin', (event) => {
    const element = tipped(event);
    if (element?.matches(':focus-visible')) point(element);
  });
  useWindowEvent('focusout', () => point(null));
  useWindowEvent('pointerdown', hide, true);
  useWindowEvent('keydown', hide, true);
  useWindowEvent('scroll', hide, true);

  return shown && <Tip key={shown.text} {...shown} />;
}

function Tip({ text, target }: Shown) {
  const box = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState({ left: 0, top: 0 });

  useLayoutEffect(() => {
    const { width, height } = (box.current as HTMLDivElement).getBoundingClientRect();
    const middle = target.left + (target.width - width) / 2;
    const below = target.bottom + GAP;
    setPlace({
      left: Math.max(GAP, Math.min(middle, window.innerWidth - width - GAP)),
      top: below + height > window.innerHeight ? target.top - GAP - height : below,
    });
  }, [target]);

  return (
    <div ref={box} role="tooltip" aria-hidden="true" className="tooltip" style={place}>
      {text}
    </div>
  );
}
