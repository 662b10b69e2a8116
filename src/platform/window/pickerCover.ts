import { connectX11 } from '../x11/connection';

const LINGER_MS = 500;
const LONGEST_COVER_MS = 10_000;

let uncover: (() => void) | null = null;

/**
 * Chromium shows its source picker for up to a second, even when it picks by itself. A child window without a
 * background keeps the pixels that were there before, and so hides it.
 */
export async function coverPicker(window: number): Promise<void> {
  const { X, request } = await connectX11();
  const { width, height } = await request('GetGeometry', window);
  const cover = X.AllocID();
  X.CreateWindow(cover, window, 0, 0, width, height, 0, 0, 0, 0, {});
  X.MapWindow(cover);
  await request('GetGeometry', cover);
  const remove = () => X.DestroyWindow(cover);
  const timer = setTimeout(remove, LONGEST_COVER_MS);
  uncover = () => {
    clearTimeout(timer);
    setTimeout(remove, LINGER_MS);
  };
}

/** The request was answered, and the picker is about to go. */
export function uncoverPicker(): void {
  uncover?.();
  uncover = null;
}
