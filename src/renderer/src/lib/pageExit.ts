const senders = new Set<() => void>();

/** Registers something that holds writes back. A page that unloads hears no answers, so it must not wait. */
export function sendOnPageExit(send: () => void): () => void {
  senders.add(send);
  return () => void senders.delete(send);
}

/** A field hands its text over when it is left: quitting and reloading must count as that. */
export function leavePage(): void {
  (document.activeElement as HTMLElement | null)?.blur();
  for (const send of senders) send();
}
