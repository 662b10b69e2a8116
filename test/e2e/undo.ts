import type { Locator } from 'playwright-core';

const MOST_UNDOS = 20;

/**
 * How often undo must be pressed to bring this text back. The browser ends a run of typing whenever anything leaves
 * the page, a toast for one, so even a sound field may need a few.
 */
export async function undosUntil(field: Locator, text: string): Promise<number> {
  let undos = 0;
  for (; undos < MOST_UNDOS && (await field.inputValue()) !== text; undos++) await field.press('Control+z');
  return undos;
}
