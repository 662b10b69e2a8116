import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type AppWindow, app, BrowserWindow, type WindowOptions } from '@platform';
import { type AppOrigin, isAppUrl } from '../security';

/** The built files lie side by side: out/main, out/preload and out/renderer. */
const built = (path: string) => fileURLToPath(new URL(`../${path}`, import.meta.url));

export const appOrigin: AppOrigin = {
  rendererDir: built('renderer'),
  devServer: (!app.isPackaged && process.env.VANTORELLE_PAGE_SERVER) || null,
};

export function appIconPath(): string {
  return app.isPackaged
    ? join(app.getPath('resources'), 'icon.ico')
    : join(app.getPath('app'), 'build', 'icon.ico');
}

/** A window with an isolated page and the bridge script. */
export function createAppWindow(options: WindowOptions, spellcheck = false): AppWindow {
  return new BrowserWindow({
    icon: appIconPath(),
    ...options,
    page: { preload: built('preload/index.js'), spellcheck, ...options.page },
  });
}

/** Loads the app page at a route such as "/overlay/control" or "/settings?tab=data". */
export function loadRoute(window: AppWindow, route: string): Promise<void> {
  return appOrigin.devServer
    ? window.loadURL(`${appOrigin.devServer}#${route}`)
    : window.loadFile(join(appOrigin.rendererDir, 'index.html'), { hash: route });
}

/** As `loadRoute`, until the page has drawn itself; fails when the window closes before. */
export async function drawRoute(window: AppWindow, route: string): Promise<void> {
  const drawn = new Promise<void>((resolve, reject) => {
    window.once('ready-to-show', resolve);
    window.once('closed', () => reject(new Error('The window was closed')));
  });
  await Promise.all([loadRoute(window, route), drawn]);
}

/** As `loadRoute`, but an app page that shows already stays and keeps what the person has begun there. */
export function showRoute(window: AppWindow, route: string): Promise<void> {
  const { webContents } = window;
  return isAppUrl(webContents.getURL(), appOrigin) ? webContents.setHash(route) : loadRoute(window, route);
}
