/** For elements whose tooltip says more than their name. */
export function tooltip(text: string) {
  return { 'data-tooltip': text, 'aria-description': text };
}
