import { isTyping } from '@/lib/isTyping';

let tabbedTo: EventTarget | null = null;

/** To be told of every focus: later, any key makes what has the focus match `:focus-visible`. */
export function noteFocus({ target }: FocusEvent): void {
  tabbedTo = target instanceof Element && target.matches(':focus-visible') ? target : null;
}

/** Whether a key is for the image editor: not typed into a field, nor pressed in a dialog above it. */
export function isEditorKey({ target, key }: KeyboardEvent): boolean {
  if (!(target instanceof HTMLElement)) return false;
  if (target.closest('[role="dialog"]:not(.image-editor)')) return false;
  // These keep the focus after use, and must not switch the shortcuts off.
  if (target.matches('[type="range"]')) return !key.startsWith('Arrow');
  // Space presses those that Tab led to, and pans after a click.
  if (target.matches('[type="checkbox"], [type="color"]')) return key !== ' ' || target !== tabbedTo;
  return !isTyping(target);
}
