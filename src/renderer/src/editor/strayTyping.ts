const PAUSE_MS = 1000;
const TYPING_KEYS = ['Backspace', 'Enter', 'Tab'];

let until = 0;

/** People type on as soon as they expect a field: for a moment, letters are text and no commands. */
export function expectTyping(): void {
  until = performance.now() + PAUSE_MS;
}

/** Whether the key goes on with a text that no field has taken. */
export function isStrayTyping({
  key,
  ctrlKey,
  metaKey,
  altKey,
}: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey'>): boolean {
  const isText = !ctrlKey && !metaKey && !altKey && (key.length === 1 || TYPING_KEYS.includes(key));
  if (!isText || performance.now() > until) return false;
  expectTyping();
  return true;
}
