import { isTyping } from '@/lib/isTyping';

/** Whether a key is for the image editor: not typed into a field, nor pressed in a dialog above it. */
export function isEditorKey({ target, key }: KeyboardEvent): boolean {
  if (!(target instanceof HTMLElement)) return false;
  if (target.closest('[role="dialog"]:not(.image-editor)')) return false;
  // These keep the focus after use, and must not switch the shortcuts off.
  if (target.matches('[type="range"]')) return !key.startsWith('Arrow');
  if (target.matches('[type="checkbox"], [type="color"]')) return key !== ' ';
  return !isTyping(target);
}
