import { join } from 'node:path';
import { app, BrowserWindow, ipcMain, nativeTheme, session } from '@platform';
import { DROPPED_FILE } from '@shared/api';
import type { AppSettings } from '@shared/settings';
import { broadcast } from '../broadcast';
import { registerIpc } from '../ipc';
import { loadNative } from '../native';
import { run } from '../run';
import { guardSession, isAppUrl } from '../security';
import { appOperations } from '../service/app';
import { updateOperations } from '../service/updates';
import { AppTray } from '../tray';
import { TrayCapture } from '../tray/trayCapture';
import { UpdateService } from '../updates';
import { readPolicy } from '../updates/policy';
import { appIconPath, appOrigin, showRoute } from '../windows';
import { type MainWindowUses, openMainWindow, showMain } from '../windows/mainWindow';
import { removeLeftWork } from '../workFiles';
import { openStore } from './openStore';
import { installQuitHooks } from './quitting';
import { showStartupNotices } from './startupNotices';
import { startTimers } from './timers';
import { createServices } from './wiring';

/** At sign-in, the panel may start later than this. */
const PANEL_MS = 10_000;

/** From the library on disk to the running application. */
export async function startCore(): Promise<void> {
  const userData = app.getPath('userData');
  const dataDir = join(userData, 'data');
  removeLeftWork(userData).catch((error) => console.error('[startup] Old working files stayed', error));
  // The page engine takes its time to start, and the library needs none of it.
  const [{ db, settings, startupNotice, restoreError }] = await Promise.all([
    openStore(userData, dataDir),
    app.whenReady(),
  ]);
  if (!db) {
    app.quit();
    return;
  }
  const general = () => settings.get().general;
  guardSession(session, appOrigin);

  const updates = new UpdateService({
    managed: readPolicy().disableUpdates,
    client: null,
    version: app.getVersion(),
    automatic: () => general().autoUpdate,
    onState: (state) => broadcast('update-state', state),
  });

  const trayCapture = new TrayCapture(() => broadcast('tray-capture'));
  const windowUses: MainWindowUses = {
    spellcheck: () => general().spellcheck,
    closeToTray: () => general().closeToTray && tray.visible,
    onPageGone() {
      trayCapture.pageLeft();
      capture.recordHotkey(false);
    },
  };
  const show = () => showMain(windowUses);
  const tray = new AppTray(appIconPath(), {
    open: show,
    capture() {
      show();
      trayCapture.request();
    },
    checkUpdates() {
      showRoute(show(), '/settings?tab=data').catch((error) =>
        console.error('[tray] The settings did not open', error),
      );
      updates.check();
    },
    quit: () => app.quit(),
  });

  function applyDesktop({ general }: AppSettings): void {
    if (general.tray) tray.show();
    else tray.hide();
    if (app.isPackaged) app.setLoginItem(general.startWithWindows, ['--hidden']);
    nativeTheme.themeSource = general.theme;
  }

  /** On a desktop without a panel, nothing else would tell the person that it runs. */
  function showUnlessInTray(): void {
    setTimeout(() => {
      if (!tray.visible && run.mainWindow?.isVisible() === false) show();
    }, PANEL_MS);
  }

  const { api, capture, guideMe, backups, sync, scan } = createServices({
    userData,
    dataDir,
    db,
    settings,
    applyDesktop,
    app: appOperations(dataDir, () => trayCapture.pageArrived()),
    updates: updateOperations(updates),
  });
  startTimers(db, sync, backups, scan);

  const trusted = (address: string | undefined) => isAppUrl(address, appOrigin);
  registerIpc(api, trusted, () => run.mainWindow?.webContents.id ?? null);
  ipcMain.on(DROPPED_FILE, ({ frame }, path) => {
    if (trusted(frame?.url)) run.pickedFiles.allow(path);
  });
  if (loadNative().module) capture.registerHotkeys();

  const hidden = app.args.includes('--hidden') && general().tray;
  const window = openMainWindow(windowUses, hidden);
  applyDesktop(settings.get());
  if (hidden) showUnlessInTray();
  updates.start();
  showStartupNotices(window, startupNotice, restoreError);

  app.on('second-instance', show);
  // The page that refused to close tells why.
  app.on('quit-cancelled', show);
  app.on('activate', () => {
    if (BrowserWindow.getAllWindows().length === 0) show();
  });
  installQuitHooks(guideMe, capture, scan, db);
}
