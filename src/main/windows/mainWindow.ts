import type { AppWindow } from '@platform';
import { run } from '../run';
import { createAppWindow, loadRoute } from '.';

/** What the main window asks and tells, each time it is made. */
export interface MainWindowUses {
  spellcheck: () => boolean;
  /** Closing the window only hides it: the tray icon shows and the person wants it so. */
  closeToTray: () => boolean;
  /** The page was reloaded, crashed or closed. */
  onPageGone: () => void;
}

function createMainWindow(spellcheck: boolean, hidden = false): AppWindow {
  const window = createAppWindow(
    {
      width: 1280,
      height: 820,
      minWidth: 900,
      minHeight: 600,
      title: 'Dovra',
      backgroundColor: '#f8fafc',
      show: false,
    },
    spellcheck,
  );
  if (!hidden) window.once('ready-to-show', () => window.show());
  loadRoute(window, '/').catch((error) => {
    if (!window.isDestroyed()) console.error('[startup] The app page did not load', error);
  });
  return window;
}

function watchClose(window: AppWindow, toTray: () => boolean): void {
  window.on('close', (event) => {
    if (run.quitting || !toTray()) return;
    event.preventDefault();
    window.hide();
  });
}

/** Makes the main window and keeps `run.mainWindow` true to it. */
export function openMainWindow(uses: MainWindowUses, hidden = false): AppWindow {
  const window = createMainWindow(uses.spellcheck(), hidden);
  window.webContents.on('page-gone', uses.onPageGone);
  window.on('closed', () => {
    if (run.mainWindow === window) run.mainWindow = null;
  });
  watchClose(window, uses.closeToTray);
  run.mainWindow = window;
  return window;
}

/** Brings the main window to the front, made again if there is none. */
export function showMain(uses: MainWindowUses): AppWindow {
  const window = run.mainWindow ?? openMainWindow(uses);
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
  return window;
}
