import { type AppWindow, dialog, type MessageBoxOptions } from '@platform';
import type { StartupNotice } from '../library/recovery';

/** Tells the person, over the main window, what happened to the library while the application started. */
export function showStartupNotices(
  window: AppWindow,
  startupNotice: StartupNotice | null,
  restoreError: string | null,
): void {
  const boxes: MessageBoxOptions[] = [];
  if (startupNotice && !process.env.VANTORELLE_RECOVERY)
    boxes.push({ ...startupNotice, type: 'warning', buttons: ['OK'] });
  if (restoreError)
    boxes.push({
      type: 'error',
      title: 'Restore failed',
      message: 'The backup couldn’t be restored',
      detail: `${restoreError}\n\nYour library was left as it was.`,
      buttons: ['OK'],
    });
  if (boxes.length === 0) return;
  window.once('ready-to-show', async () => {
    for (const box of boxes) await dialog.showMessageBox(window, box);
  });
}
