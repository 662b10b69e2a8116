/** How long a panel may take to start, or to start again. */
const PANEL_MS = 10_000;

interface PanelWaitUses {
  /** No panel has the icon, and the window is hidden. */
  isUnseen: () => boolean;
  isScreenLocked: () => Promise<boolean>;
  show: () => void;
}

/**
 * Shows the window unless a panel takes the icon in time: nothing else would tell the person that the
 * application runs. Each call of the answered function begins the wait anew.
 */
export function panelWait({ isUnseen, isScreenLocked, show }: PanelWaitUses): () => void {
  let timer: NodeJS.Timeout | undefined;
  const wait = (wasLocked: boolean) => {
    clearTimeout(timer);
    timer = setTimeout(async () => {
      if (!isUnseen()) return;
      // GNOME's panel drops the icons when the screen is locked, and takes them in again afterwards.
      const isLocked = await isScreenLocked();
      if (isLocked || wasLocked) wait(isLocked);
      else show();
    }, PANEL_MS);
  };
  return () => wait(false);
}
