import type { DipRect } from '@shared/geometry';
import { type GuideMeState, idleGuideMe } from '@shared/guideme';
import { CARD_WIDTH, CORNER_RADIUS, cardPosition, RING_GAP, RING_WIDTH } from '@shared/guideme/layout';
import { growRect, roundRect } from '@shared/rects';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useApiEvent } from '@/lib/useApiEvent';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { send } from '../send';
import { GuideMeCard } from './GuideMeCard';
import './guideMe.css';

const viewSize = () => ({ width: window.innerWidth, height: window.innerHeight });

/** The ring on the current step's control and the card beside it. The core dims the rest of the screen. */
export function GuideMeOverlay() {
  const [state, setState] = useState(idleGuideMe);
  useApiEvent('guide-me-state', setState);
  const load = () => send(api.guideMe.state().then(setState));
  useApiEvent('library-changed', load);
  useEffect(load, []);
  return state.active && <Walk state={state} />;
}

function Walk({ state }: { state: GuideMeState }) {
  const [view, setView] = useState(viewSize);
  useWindowEvent('resize', () => setView(viewSize()));
  const [element, height] = useHeight();

  const size = { width: CARD_WIDTH, height };
  const centre = { x: (view.width - size.width) / 2, y: (view.height - height) / 2 };
  const corner = state.status === 'done' ? centre : cardPosition(state.target, view, size);
  const card = roundRect({ ...corner, ...size });
  const spotlight = state.target && roundRect(growRect(state.target, RING_GAP));
  // The window cannot be transparent, so the core cuts it to what is drawn.
  useEffect(() => send(api.guideMe.layout({ card, spotlight })));

  return (
    <>
      {spotlight && <Ring around={spotlight} />}
      <div
        ref={element}
        role="dialog"
        aria-label="Guide Me"
        className="guide-me-card"
        style={{ left: card.x, top: card.y, width: CARD_WIDTH, borderRadius: CORNER_RADIUS }}
      >
        <GuideMeCard state={state} />
      </div>
    </>
  );
}

function Ring({ around }: { around: DipRect }) {
  const { x, y, width, height } = growRect(around, RING_WIDTH);
  return <div className="guide-me-ring" style={{ left: x, top: y, width, height }} />;
}

/** Measured after every rendering, and when a picture loads or a child renders by itself. */
function useHeight() {
  const element = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState(180);
  useLayoutEffect(() => {
    const card = element.current!;
    const measure = () => setHeight(card.offsetHeight);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(card);
    return () => observer.disconnect();
  });
  return [element, height] as const;
}
