import { glideTo } from './glideTo';

/** A step that has not moved for this long has arrived. */
const STILL_MS = 120;
const LONGEST_MS = 3000;

let current: AbortController | undefined;

/** Scrolls the guide document until this step's card stands at the top, and gives it the keyboard. */
export function revealStep(id: string): void {
  current?.abort();
  const reveal = new AbortController();
  current = reveal;
  // The step was often just selected, which draws its card: what changes its height only then moves the view.
  requestAnimationFrame(() => {
    const selector = `[data-step-place="${CSS.escape(id)}"]`;
    const place = document.querySelector<HTMLElement>(selector);
    if (!place || reveal.signal.aborted) return;
    // The outline keeps the focus, for the way from row to row.
    if (!document.activeElement?.closest(`[role="tree"], ${selector}`)) place.focus({ preventScroll: true });
    glideTo(place, 'start');
    void alignWhenStill(place, reveal);
  });
}

/** Cards on the way are drawn during the scroll and replace their estimated heights, so it ends off target. */
async function alignWhenStill(place: Element, reveal: AbortController): Promise<void> {
  const { signal } = reveal;
  // The person's own scrolling wins.
  for (const type of ['wheel', 'pointerdown', 'keydown']) {
    window.addEventListener(type, () => reveal.abort(), { capture: true, passive: true, signal });
  }
  const top = () => Math.round(place.getBoundingClientRect().top);
  const deadline = performance.now() + LONGEST_MS;
  while (performance.now() < deadline) {
    const before = top();
    await new Promise((resolve) => setTimeout(() => requestAnimationFrame(resolve), STILL_MS));
    if (signal.aborted) return;
    if (top() !== before) continue;
    place.scrollIntoView({ behavior: 'instant', block: 'start' });
    if (top() === before) break;
  }
  reveal.abort();
}
