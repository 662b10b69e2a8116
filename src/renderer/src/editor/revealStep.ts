/** Scrolls the guide document until this step's card stands at the top. */
export function revealStep(id: string): void {
  document
    .querySelector(`[data-step-card="${CSS.escape(id)}"]`)
    ?.scrollIntoView({ behavior: 'smooth', block: 'start' });
}
