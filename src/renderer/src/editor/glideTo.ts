/**
 * Scrolls to an element, smoothly while it is not far away. A glide over a long way would draw every step on it.
 */
export function glideTo(element: Element, block: 'start' | 'center'): void {
  const { top } = element.getBoundingClientRect();
  const near = Math.abs(top) < 2 * window.innerHeight;
  element.scrollIntoView({ behavior: near ? 'smooth' : 'instant', block });
}
