import { glideTo } from './glideTo';

/** Scrolls the guide document until this step's card stands at the top. */
export function revealStep(id: string): void {
  const place = document.querySelector(`[data-step-place="${CSS.escape(id)}"]`);
  if (place) glideTo(place, 'start');
}
