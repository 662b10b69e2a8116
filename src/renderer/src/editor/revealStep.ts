import { glideTo } from './glideTo';

/** Scrolls the guide document until this step's card stands at the top. */
export function revealStep(id: string): void {
  scrollToStep(id, 'start');
}

/** Scrolls only as far as the step is out of sight: for steps that a change made or moved. */
export function keepInView(id: string): void {
  scrollToStep(id, 'nearest');
}

function scrollToStep(id: string, block: 'start' | 'nearest'): void {
  // The step was often just selected, which draws its card: what changes its height only then moves the view.
  requestAnimationFrame(() => {
    const place = document.querySelector(`[data-step-place="${CSS.escape(id)}"]`);
    if (place) glideTo(place, block);
  });
}
