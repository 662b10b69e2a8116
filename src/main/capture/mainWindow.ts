import { setTimeout } from 'node:timers/promises';
import type { AppWindow } from '@platform';

/** Until a minimised window is gone from the screen. */
const MINIMIZE_MS = 250;

/** The main window makes room for the programs that are captured. */
export class MainWindow {
  constructor(private readonly window: () => AppWindow | null) {}

  async hideMain(): Promise<void> {
    const window = this.window();
    if (!window?.isVisible() || window.isMinimized()) return;
    window.minimize();
    await setTimeout(MINIMIZE_MS);
  }

  restoreMain(): void {
    const window = this.window();
    if (window?.isMinimized()) window.restore();
    window?.show();
    window?.focus();
  }
}
