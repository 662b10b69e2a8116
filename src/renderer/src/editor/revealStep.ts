import { glideTo } from './glideTo';

/** Scrolls the guide document until this step's card stands at the top. */
export function revealStep(id: string): void {
  // The step was often just selected, which draws its card: what changes its height only then moves the view.
  requestAnimationFrame(() => {
    const place = document.querySelector(`[data-step-place="${CSS.escape(id)}"]`);
    if (place) glideTo(place, 'start');
  });
}
