import type { AppWindow } from '../types';

const openDialogs = new WeakMap<AppWindow, number>();

/** Shows a dialog. Until it is answered, the window it belongs to takes neither clicks nor keys. */
export async function showModal<T>(owner: AppWindow | null, show: () => Promise<T>): Promise<T> {
  if (!owner) return show();
  openDialogs.set(owner, (openDialogs.get(owner) ?? 0) + 1);
  owner.setEnabled(false);
  try {
    return await show();
  } finally {
    const left = openDialogs.get(owner)! - 1;
    openDialogs.set(owner, left);
    if (left === 0) owner.setEnabled(true);
  }
}
