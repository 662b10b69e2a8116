const AHEAD: Record<string, (now: number, count: number) => number> = {
  ArrowDown: (now, count) => (now + 1) % count,
  ArrowUp: (now, count) => (now <= 0 ? count : now) - 1,
  Home: () => 0,
  End: (_, count) => count - 1,
};

interface Key {
  key: string;
  defaultPrevented: boolean;
  preventDefault(): void;
}

/** Arrow keys, Home and End move the focus through the elements of a list that match the selector. */
export function moveFocus(event: Key, list: HTMLElement, selector: string): void {
  const place = AHEAD[event.key];
  const elements = [...list.querySelectorAll<HTMLElement>(selector)];
  if (event.defaultPrevented || !place || elements.length === 0) return;
  event.preventDefault();
  elements[place(elements.indexOf(document.activeElement as HTMLElement), elements.length)]?.focus();
}
